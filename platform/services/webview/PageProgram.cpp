// The program beside the game that shows web pages in its window. It is started with the number of that X11 window. The
// game then says where the page lies and which address to open, and is told which one is shown. The program ends when
// either has gone, or the player has pressed Esc.

#include <fcntl.h>
#include <gdk/gdkx.h>
#include <glib-unix.h>
#include <sys/socket.h>
#include <webkit2/webkit2.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

constexpr int kGameSocket = 3;
constexpr size_t kLongestMessage = 1 << 20;

GtkWidget* gPage;  ///< A window of its own that lies within the game's.
WebKitWebView* gView;
double gScale = 1;      ///< Of a page as wide as the view.
bool gHasPage = false;  ///< Whether any has been shown.
double gFit = 1;        ///< Makes a wider one smaller.

/// WebKit aborts where it cannot set up its sandbox, as in many containers. Within it, pages reach the X server only by
/// the file of its socket, which is missing on some systems and for a server elsewhere.
bool CanUseSandbox() {
    const std::string display = gdk_display_get_name(gdk_display_get_default());  // Such as ":0", or ":0.0".
    char* command = g_strdup_printf(
        "bwrap --ro-bind / / --proc /proc --unshare-pid --unshare-uts --unshare-net "
        "--bind /tmp/.X11-unix/X%1$s /tmp/.X11-unix/X%1$s true",
        display.substr(1, display.find('.') - 1).c_str());
    int status = 0;
    const bool hasRun = g_spawn_command_line_sync(command, nullptr, nullptr, &status, nullptr);
    g_free(command);
    return hasRun && status == 0;
}

/// The game's window does not hand on the keyboard, as it knows of no other within.
void TakeFocus() {
    GdkDisplay* display = gdk_display_get_default();
    gdk_x11_display_error_trap_push(display);  // The X server refuses it while the game's window is hidden.
    XSetInputFocus(gdk_x11_get_default_xdisplay(), gdk_x11_window_get_xid(gtk_widget_get_window(gPage)), RevertToParent,
                   CurrentTime);
    gdk_x11_display_error_trap_pop_ignored(display);
}

GdkFilterReturn HandleGameEvent(GdkXEvent* event, GdkEvent*, gpointer) {
    const int type = static_cast<XEvent*>(event)->type;
    if (type == DestroyNotify) gtk_main_quit();
    if (type == FocusIn) TakeFocus();
    return GDK_FILTER_CONTINUE;
}

gboolean HandleClick() {
    TakeFocus();
    return false;
}

gboolean HandleKey(GtkWidget*, GdkEventKey* event) {
    if (event->keyval == GDK_KEY_Escape) gtk_main_quit();
    return event->keyval == GDK_KEY_Escape;
}

void Zoom() {
    webkit_web_view_set_zoom_level(gView, gScale * gFit);
}

gboolean HandleMessage(int, GIOCondition, gpointer) {
    static char message[kLongestMessage];
    int x = 0, y = 0, width = 0, height = 0, points = 0, length = 0;
    if (recv(kGameSocket, message, sizeof(message), 0) <= 0 ||
        std::sscanf(message, "%d %d %d %d %d %n", &x, &y, &width, &height, &points, &length) != 5) {
        gtk_main_quit();
        return false;
    }
    // On some desktops GTK counts two pixels as one.
    const int unit = gtk_widget_get_scale_factor(gPage);
    gtk_window_move(GTK_WINDOW(gPage), x / unit, y / unit);
    gtk_window_resize(GTK_WINDOW(gPage), width / unit, height / unit);
    gScale = static_cast<double>(width) / unit / points;
    Zoom();
    if (!gtk_widget_get_mapped(gPage)) {
        gtk_widget_show_all(gPage);
        TakeFocus();
    }
    if (message[length]) webkit_web_view_load_uri(gView, &message[length]);
    return true;
}

void TellAddress() {
    const char* address = webkit_web_view_get_uri(gView);
    send(kGameSocket, address, std::strlen(address) + 1, MSG_NOSIGNAL);
}

void HandleWidth(GObject*, GAsyncResult* result, gpointer) {
    JSCValue* value = webkit_web_view_evaluate_javascript_finish(gView, result, nullptr);
    if (!value) return;
    if (const double visiblePart = jsc_value_to_double(value); visiblePart > 0) gFit = visiblePart;
    Zoom();
    g_object_unref(value);
}

void HandleLoad(WebKitWebView*, WebKitLoadEvent event) {
    if (event == WEBKIT_LOAD_COMMITTED) {
        gHasPage = true;
        gFit = 1;
        Zoom();
    } else if (event == WEBKIT_LOAD_FINISHED) {
        webkit_web_view_evaluate_javascript(gView, "(e => e.clientWidth / e.scrollWidth)(document.scrollingElement)",
                                            -1, nullptr, nullptr, nullptr, HandleWidth, nullptr);
    }
}

gboolean ShowError(WebKitWebView*, WebKitLoadEvent, const char* address, GError* error) {
    // Another page has been asked for.
    if (g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED)) return true;
    // A download or an address for another program is refused, and the page stays.
    if (gHasPage && error->domain == WEBKIT_POLICY_ERROR) return true;
    char* page = g_markup_printf_escaped(
        "<html><center><font size=+5 color='red'>An error occurred:<br>%s</font></center></html>", error->message);
    webkit_web_view_load_alternate_html(gView, page, address, nullptr);
    g_free(page);
    return true;
}

/// WebKit keeps pages of the web from opening local files, but not in a window that somebody else opens for them.
GtkWidget* OpenInSameView(WebKitWebView*, WebKitNavigationAction* action) {
    WebKitURIRequest* request = webkit_navigation_action_get_request(action);
    const char* scheme = g_uri_peek_scheme(webkit_uri_request_get_uri(request));
    if (g_strcmp0(scheme, "http") == 0 || g_strcmp0(scheme, "https") == 0) webkit_web_view_load_request(gView, request);
    return nullptr;
}

void RefuseDownload(WebKitWebContext*, WebKitDownload* download) {
    webkit_download_cancel(download);
}

void CreateView() {
    WebKitWebContext* context = webkit_web_context_new_ephemeral();
    g_signal_connect(context, "download-started", G_CALLBACK(RefuseDownload), nullptr);
    webkit_web_context_set_sandbox_enabled(context, CanUseSandbox());
    gView = WEBKIT_WEB_VIEW(webkit_web_view_new_with_context(context));
    g_signal_connect(gView, "load-changed", G_CALLBACK(HandleLoad), nullptr);
    g_signal_connect(gView, "load-failed", G_CALLBACK(ShowError), nullptr);
    g_signal_connect(gView, "create", G_CALLBACK(OpenInSameView), nullptr);
    g_signal_connect(gView, "notify::uri", G_CALLBACK(TellAddress), nullptr);
    g_signal_connect(gView, "web-process-terminated", G_CALLBACK(gtk_main_quit), nullptr);
    g_signal_connect(gView, "button-press-event", G_CALLBACK(HandleClick), nullptr);
}

/// False if the game's window has gone.
bool CreatePage(Window gameNumber) {
    GdkWindow* game = gdk_x11_window_foreign_new_for_display(gdk_display_get_default(), gameNumber);
    if (!game) return false;
    gdk_window_set_events(game, static_cast<GdkEventMask>(GDK_STRUCTURE_MASK | GDK_FOCUS_CHANGE_MASK));
    gdk_window_add_filter(game, HandleGameEvent, nullptr);

    gPage = gtk_window_new(GTK_WINDOW_POPUP);
    gtk_container_add(GTK_CONTAINER(gPage), GTK_WIDGET(gView));
    g_signal_connect(gPage, "key-press-event", G_CALLBACK(HandleKey), nullptr);
    GtkCssProvider* style = gtk_css_provider_new();
    gtk_css_provider_load_from_data(style, "* { background: white }", -1, nullptr);
    gtk_style_context_add_provider(gtk_widget_get_style_context(gPage), GTK_STYLE_PROVIDER(style),
                                   GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    gtk_widget_realize(gPage);
    XReparentWindow(gdk_x11_get_default_xdisplay(), gdk_x11_window_get_xid(gtk_widget_get_window(gPage)), gameNumber, 0,
                    0);
    return true;
}

}  // namespace

int main(int count, char** arguments) {
    fcntl(kGameSocket, F_SETFD, FD_CLOEXEC);                // The game has to notice if only this process ends.
    g_setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", true);  // With it, pages stay white on some graphics drivers.
    gdk_set_allowed_backends("x11");
    if (count != 2 || !gtk_init_check(nullptr, nullptr)) return EXIT_FAILURE;
    CreateView();
    if (!CreatePage(std::strtoul(arguments[1], nullptr, 10))) return EXIT_FAILURE;
    g_unix_fd_add(kGameSocket, static_cast<GIOCondition>(G_IO_IN | G_IO_HUP), HandleMessage, nullptr);
    gtk_main();
    // A page that hangs would go on for ten seconds. All that shows it is in this process's group.
    kill(0, SIGKILL);
}
