#include <SDL.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "app/services/WebViewController.h"
#include "base/text/Strings.h"
#include "engine/graphics/image/ImagePNG.h"
#include "engine/scene/PlayerState.h"
#include "platform/services/webview/WebView.h"
#include "tests/app/ScriptedApp.h"
#include "tests/app/services/ShownPicture.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/TestServer.h"

namespace vexil {
namespace {

class WebViewTest : public testing::Test {
protected:
    static constexpr int kPortrait = 0;

    void WaitForPage() {
        // Drawing a page asks for its resources, and a style sheet may ask for more.
        ASSERT_TRUE(WaitUntil([&] { return m_App.GetController().Repaint(), !m_Controller.GetView().IsLoading(); }));
    }

    static std::vector<ColorRGBA32> DrawPage(const std::string& html) {
        WebPage page(html, "");
        page.GoTo("start");  // If it has such a place.
        Canvas picture = page.GetPicture({320, 100}, 1);
        return std::vector<ColorRGBA32>(picture.GetRow(0), picture.GetRow(99) + 320);
    }

    static bool ShowsError() {
        const auto isRed = [](ColorRGBA32 pixel) { return pixel.r == 255 && pixel.g < 50; };
        return std::ranges::count_if(GetMainWindow().Capture(), isRed) > 500;
    }

    ScriptedApp m_App{kPortrait};
    WebViewController m_Controller;
};

std::string MakeGreenDot(int width = 1) {
    std::vector<ColorRGBA32> green(width, {0, 255, 0, 255});
    std::vector<uint8_t> png;
    EncodeImagePNG({width, 1, TextureFormat::kRGBA32, &green[0].r}, png);
    return {png.begin(), png.end()};
}

void ServeSite(TestServer::Client& client) {
    const std::string request = client.ReadRequest();
    if (request.starts_with("GET /site/style.css")) {
        client.Respond("\xEF\xBB\xBF@import \"colors.css\";");
    } else if (request.starts_with("GET /site/colors.css")) {
        client.Respond(
            "@import url(style.css); body { margin: 0; a { display: block; height: 100px; color: #fff; "
            "background: linear-gradient(#00f, #00f), url(/dot.png) } }");
    } else if (request.starts_with("GET /dot.png")) {
        client.Respond(MakeGreenDot(1920));  // As wide as a screenshot.
    } else if (request.starts_with("GET /site/wide")) {
        client.Respond("<body style='margin: 0'><div style='width: 640px; height: 200px; background: #ff0'>Wide</div>");
    } else {
        client.Respond(
            R"(<link rel=stylesheet href=style.css><h1 hidden>Unseen</h1>
            <a href=wide>Next page</a><img src=/dot.png width=60 height=60>
            <h1>Dusk</h1><p>The beacon must not go out, however long the night on the high plateau.
            <ul><li>Mites<li>Gulpers</ul><ol><li>Move<li>Fire</ol><table border=1><tr><td>One<td>Two</table>
            <table width=100%><tr><td><table><tr><td><img src=/dot.png width=100%><td><img src=/dot.png width=100%></table></table>
            <div style='height: 900px'>)");
    }
}

TEST_F(WebViewTest, APageShowsWithItsStylesAndPicturesScrollsAndFollowsLinks) {
    const TestServer server(ServeSite);
    m_Controller.Load(server.GetURL("/site/index"));
    WaitForPage();
    SaveShownPicture(m_App, "web-page");
    EXPECT_THAT(GetShownColor(300, 110), IsNearColor(0, 0, 255));
    EXPECT_THAT(GetShownColor(30, 146), IsNearColor(0, 255, 0));
    EXPECT_THAT(GetShownColor(300, 146), IsNearColor(255, 255, 255));

    for (const char* key : {"Down", "Down", "Up"}) m_App.PressKey(key);
    WaitForPage();
    EXPECT_THAT(GetShownColor(30, 106), IsNearColor(0, 255, 0));
    SDL_Event wheel{};
    wheel.wheel = {.type = SDL_MOUSEWHEEL, .y = 1};
    m_App.GetController().HandleEvent(wheel);
    WaitForPage();
    EXPECT_THAT(GetShownColor(30, 106), IsNearColor(0, 0, 255));

    // Who drags the page by a link does not follow it.
    m_App.Press(1, {160, 420});
    for (const float y : {425.5f, 430.5f, 445.0f, 460.0f}) m_App.Move(1, {160, y});
    m_App.Release(1);
    m_App.Press(1, {160, 440});
    m_App.Move(1, {200, 440});
    m_App.Release(1);
    WaitForPage();
    EXPECT_THAT(GetShownColor(30, 106), IsNearColor(0, 255, 0));

    // The next page is twice as wide as the view, and so is shown at half its size. A finger may tremble.
    m_App.Press(1, {160, 480 - 40});
    m_App.Move(1, {160, 480 - 43});
    m_App.Release(1);
    WaitForPage();
    EXPECT_THAT(GetShownColor(315, 110), IsNearColor(255, 255, 0));
    EXPECT_THAT(GetShownColor(315, 122), IsNearColor(255, 255, 255));
}

TEST_F(WebViewTest, APageMaySetItsBaseMeasureInPointsAndClipWhatOverflows) {
    const TestServer server([](TestServer::Client& client) {
        const std::string request = client.ReadRequest();
        if (request.starts_with("GET /styles/red/main.css"))
            return client.Respond(
                "p { margin: 0; height: 200px; background: #f00; text-transform: uppercase }"
                "u { display: block; margin-left: 50vw; height: 20px; background: url(dot.png); opacity: 0.5 }");
        if (request.starts_with("GET /styles/red/dot.png")) return client.Respond(MakeGreenDot());
        if (request.starts_with("GET /styles/gone.css"))
            return client.Respond("p { background: blue }", "404 Not Found");
        client.Respond(R"(<title>Clipped</title><base href=/styles/><link rel=stylesheet href=red/main.css>
            <link rel=stylesheet href=gone.css>
            <body style='margin: 0'><div style='height: 30pt; overflow: hidden'><p>loud</p></div><u></u>)");
    });
    m_Controller.Load(server.GetURL("/site/index"));
    WaitForPage();
    // Below a status bar of 16 rows, 30 points are 40 rows.
    EXPECT_THAT(GetShownColor(300, 16 + 37), IsNearColor(255, 0, 0));
    EXPECT_THAT(GetShownColor(300, 16 + 43), IsNearColor(127, 255, 127));
    EXPECT_THAT(GetShownColor(130, 16 + 43), IsNearColor(255, 255, 255));
}

TEST_F(WebViewTest, LatePicturesShareALayout) {
    constexpr int kPictures = 40;
    std::string html = "<body>", dot;
    for (int i = 0; i < kPictures; ++i) html += "<img src=" + std::to_string(i) + ">";
    std::atomic<int> next = 0;
    std::atomic<bool> mayEnd = false;
    const TestServer server([&](TestServer::Client& client) {
        const std::string request = client.ReadRequest();
        const int number = std::atoi(request.c_str() + 5);
        if (!WaitUntil([&] { return next == number && (number < kPictures - 1 || mayEnd); })) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        client.Respond("no picture");
        ++next;
    });
    BackgroundPage page(html, server.GetURL());
    page.GetPicture({320, 400}, 1);
    int layouts = 0;
    const auto show = [&] {
        RunLoopSource::PollAll();
        layouts += page.Update();
    };
    ASSERT_TRUE(WaitUntil([&] { return show(), next == kPictures - 1; }));
    EXPECT_LE(layouts, 2);
    // One that is late does not hold up the others for long.
    m_App.clock.Advance(5);
    const int before = layouts;
    ASSERT_TRUE(WaitUntil([&] { return show(), layouts > before; }));
    EXPECT_TRUE(page.IsLoading()) << "The page has waited until the server gave up";
    mayEnd = true;
    ASSERT_TRUE(WaitUntil([&] { return show(), !page.IsLoading(); }));
    EXPECT_LE(layouts, before + 2);
}

TEST_F(WebViewTest, TextInLatin1IsReadable) {
    EXPECT_EQ(DrawPage("<p>\xE9t\xE9 \x93Stra\xDF\x65\x94 \x80"), DrawPage("<p>été “Straße” €"));
    EXPECT_NE(DrawPage("<p>été"), DrawPage("<p>ete"));
    EXPECT_EQ(DrawPage("Zur\xFC\x63k"), DrawPage("Zurück"));
    EXPECT_EQ(DrawPage("\xEF\xBB\xBF<p>été, and a stray \xE9"), DrawPage("<p>été, and a stray é"));
}

TEST_F(WebViewTest, EverydayMarkupLooksAsInABrowser) {
    const std::pair<std::string, std::string> same[] = {
        {"a<br><br>b", "a<br>&nbsp;<br>b"},
        {"a<br><ul><li>b</ul>", "a<ul><li>b</ul>"},
        {"<div>a</div><br><p>b", "<div>a</div>&nbsp;<p>b"},
        {"<table><tr valign=top><td>a<td>b<br>b</table><big>c</big>",
         "<table><tr><td style='vertical-align: top'>a<td>b<br>b</table><b style='font-size: 1.2em'>c</b>"},
        {"a<mark style='text-transform: uppercase'>b</mark>", "a<b style='background: #ffff00'>B</b>"},
        {"<details><summary>a</summary>b</details><dialog>c</dialog><dialog open>d</dialog>",
         "<div><div>a</div>b</div><div>d</div>"},
        {"<span style='overflow: hidden; border: 1px solid'><h3>a</h3><p>b</p></span>c",
         "<div style='border: 1px solid'><h3>a</h3><p>b</p></div>c"},
        {"<style>*, ::before { color: red }</style><span style='background: blue'><p>a</p>b</span>",
         "<div style='background: blue; color: red'><p>a</p>b</div>"},
        {"<div style='float: left'><a style='overflow: hidden; border: 1px solid'><h3>a</h3><p>b</p></a></div>",
         "<div style='float: left'><div style='border: 1px solid'><h3>a</h3><p>b</p></div></div>"},
        {"<div style='width: 40px'><div style='position: relative; height: 0; padding-top: 50%; overflow: hidden'>"
         "<picture><img style='position: absolute; top: 0; width: 100%; background: red'></picture></div></div>a",
         "<div style='width: 40px; height: 20px; background: red'></div>a"},
        {"<div style='position: relative; width: 40px; aspect-ratio: 2 / 1; overflow: hidden'>"
         "<img style='position: absolute; inset: 0; width: 100%; height: 100%; background: red'></div>a",
         "<div style='width: 40px; height: 20px; background: red'></div>a"},
        {"<div style='height: 20px; background: rgba(255, 0, 0, 0.8); opacity: 0.5'></div>",
         "<div style='height: 20px; background: rgba(255, 0, 0, 0.4)'></div>"},
        {"<div style='position: relative; height: 90px'><h1 style='position: absolute; left: 50%; top: 50%; width: "
         "60px; "
         "height: 20px; margin: 0; background: red; transform: translate(-50%, -50%)'></h1></div>",
         "<div style='padding: 35px 0 35px'><h1 style='width: 60px; height: 20px; margin: 0 auto; background: "
         "red'></h1></div>"},
        {"a <b style='overflow: hidden'>b</b>", "a <b>b</b>"},
        {"<div style='display: flex'><b>a</b><b>b</b> <b>c</b></div>",
         "<div><b style='margin-right: 0.5em'>a</b><b>b</b> <b>c</b></div>"},
        {"<style>.new::before { content: 'a' }</style><div style='display: flex' class=new><b>b</b></div>",
         "<div><b style='display: inline-block; margin-right: 0.5em'>a</b><b>b</b></div>"},
        {"<style>b:after { content: '/' } b:last-child::after { content: '' }</style><b>a</b><b>b</b>",
         "<b>a/</b><b>b</b>"},
        {"a<div style='display: flex; flex-direction: column'><a style='padding: 9px'>b</a><a>c</a></div>",
         "a<div style='padding: 9px'>b</div>c"},
        {"<div style='height: 20px; overflow: auto'><p>a</p><p>b</p></div>c", "<div><p>a</p><p>b</p></div>c"},
        {"<div style='width: 40px; overflow: auto'><pre style='margin: 0'>one two\nthree</pre></div>",
         "<pre style='margin: 0; width: 40px'>one\ntwo\nthree</pre>"},
        {"<div style='position: fixed; top: 50%; width: 90px; height: 20px; padding: 0 8px; overflow: auto; transform: "
         "translateY(-50%)'>a</div>",
         "<div style='position: fixed; top: 50%; width: 90px; height: 20px; padding: 0 8px; margin-top: "
         "-10px'>a</div>"},
        {"<body style='margin: 0'><div style='position: fixed; top: 50%; left: 0; max-height: 40px; overflow: auto; "
         "transform: "
         "translateY(-50%)'>a<br>b<br>c<br>d<br>e<br>f</div>",
         "<body style='margin: 0'><div style='position: absolute; top: 0; left: 0'>a<br>b<br>c<br>d<br>e<br>f</div>"},
        {"<div style='position: relative; padding: 20px; overflow: hidden'><b style='position: absolute; top: "
         "0'>a</b></div>",
         "<div style='position: relative; padding: 20px'><b style='position: absolute; top: 0'>a</b></div>"},
        {"<div style='position: relative; padding: 20px; overflow: hidden'><b style='position: absolute; top: "
         "-30px'>a</b>b",
         "<div style='position: relative; padding: 20px'>b"},
        {"<b style='position: absolute; top: 0; left: 9px; transform: translateX(-50%)'>Harbour</b>",
         "<b style='position: absolute; top: 0; left: 0'>Harbour</b>"},
        {"<div style='width: 40px; overflow: auto'><img width=90 height=9 style='background: red'></div>",
         "<img width=90 height=9 style='background: red'>"},
        {"<div style='display: flex; flex-direction: column; align-items: center'><a style='background: "
         "red'>b</a></div>",
         "<a style='background: red; display: inline-block'>b</a>"},
        {"a<button style='padding: 9px'>b</button>", "a<b style='padding: 9px; display: inline-block'>b</b>"},
        {"a<select style='padding: 9px'><option>b<option>c</select>",
         "a<b style='padding: 9px; display: inline-block'>b</b>"},
        {"<form>a<select><option hidden>b<optgroup><option selected>c<option>d</select> "
         "<textarea>e\nf</textarea></form>",
         "a<b style='display: inline-block'>c</b> <b style='display: inline-block'>e<br>f</b>"},
        {"<form>a <b>b</b> c</form>", "<div>a <b>b</b> c</div>"},
        {"a<input type=submit value=b style='padding: 9px'>", "a<button style='padding: 9px'>b</button>"},
        {"<h2 align=center>a</h2><img align=right width=9 height=9 style='background: red'>b<br clear=all>c",
         "<h2 style='text-align: center'>a</h2><img width=9 height=9 style='background: red; float: right'>b"
         "<br style='clear: both'>c"},
        {"<b><span style='display: inline-block'><p>a</p></span></b> b",
         "<span style='display: inline-block'><p>a</p></span> b"},
        {"<ul><li>a<ul><li>b</ul><li>c</ul>", "<ul><li>a<ul style='margin: 0'><li>b</ul><li>c</ul>"},
        {"<style>h1 { font-size: clamp(30px, 2vw + (1rem), 4rem) }</style><h1>a", "<h1 style='font-size: 30px'>a"},
        {"<h1 style='font-size: calc(1.5rem + 1vw)'>a</h1><h2 style='font-size: min(9vw, 20px)'>b",
         "<h1 style='font-size: 24px'>a</h1><h2 style='font-size: 20px'>b"},
        {"<p style='max-width: 20ch'>Not as narrow as twenty pixels",
         "<p style='max-width: 10em'>Not as narrow as twenty pixels"},
        {"<style>nav { transform: translateX(-100%); position: fixed; top: 0 } .menu { position: fixed; width: 0 } "
         ".box { top: 0; position: fixed; opacity: 0; } .bar { position: fixed; top: 0; opacity: 0.9; min-width: 0 }"
         "i { position: fixed; translate: -100% 0 } u { position: fixed; transform: translateX(-280px) }</style>"
         "<nav>a</nav><div class=menu>b</div><div class=box>c</div><div class=bar>d</div><i>e</i><u>f</u><p popover>g",
         "<div style='position: fixed; top: 0'>d</div>"},
        {"<b style='display: inline-block; background: red; padding: calc(1em + 2px) calc(2em + 2px)'>a",
         "<b style='display: inline-block; background: red; padding: 1em 2em'>a"},
        {"a<b style='position: absolute; opacity: 0; background: red'>b</b>", "a"},
        {"<b style='position: absolute; opacity: 0; animation: fade 1s forwards'>a", "<b style='position: absolute'>a"},
        {"<style>* { box-sizing: border-box }</style><div style='position: relative; width: 200px; height: 60px'>"
         "<p style='position: absolute; bottom: 0; left: 0; margin: 0; width: 100%; height: 50%; "
         "padding: 5px; background: red'>a",
         "<div style='padding: 30px 0 0; width: 200px'><p style='margin: 0; padding: 5px; height: 20px; background: "
         "red'>a"},
        {"<div style='position: relative; width: 99px; overflow: hidden; height: 90px'><b style='position: absolute; "
         "left: 20px'>Low tide and high tide",
         "<div style='padding-left: 20px; width: 79px'><b>Low tide and high tide"},
        {"<div style='position: relative; width: 200px; height: 60px'><p style='position: absolute; bottom: 0; margin: "
         "0; "
         "width: 100%; box-sizing: border-box; padding: 10px; background: red'>a",
         "<div style='padding-top: 20px; width: 200px'><p style='margin: 0; padding: 10px; background: red'>a"},
        {"<p style='position: absolute; margin: 4px; padding: 10px; border: 2px solid'>a",
         "<p style='float: left; margin: 4px; padding: 10px; border: 2px solid'>a"},
        {"<img style='box-sizing: border-box; width: 40px; height: 40px; padding: 10px; background: red'>",
         "<img style='width: 20px; height: 20px; padding: 10px; background: red'>"},
        {"<style>p { margin-block: 0 9px !important; padding-inline-start: 20px; color: red } div { inset: 0 9px 0; "
         "position: absolute; background: blue }</style><p>a<div>",
         "<style>p { margin: 0 0 9px; padding-left: 20px; color: red } div { top: 0; right: 9px; bottom: 0; left: 9px; "
         "position: absolute; background: blue }</style><p>a<div>"},
        {"<style>@media (width >= 48rem) { p { color: red } } @media (min-width: 48rem) { p { color: red } } "
         "@media (300px <= width < 30rem) { p { margin: 0 } }</style><p>a<p style='height: 20dvh'>b<p>c",
         "<p style='margin: 0'>a<p style='margin: 0; height: 20vh'>b<p style='margin: 0'>c"},
        {"<div style='margin: 0 max(0px, calc(50vw - 600px))'>a</div>"
         "<p style='padding: calc(10vw - 60px) calc((100vw - 1200px) / 2) 9px'>b<i style='float: right'>c",
         "<div>a</div><p style='padding: 0 0 9px'>b<i style='float: right'>c"},
        {"<p style='margin: 0 -10vw; max-inline-size: 200px; background: red'>12.5vw",
         "<p style='margin: 0 -32px; max-width: 200px; background: red'>12.5&#118;w"},
        {"<style>:root { --space: .25rem } p { padding: calc(var(--space) * 4); background: red }</style><p>a",
         "<p style='padding: 16px; background: red'>a"},
        {"<style>html { background: var(--paper) } .button { --ink: lime; color: var(--ink) } "
         ".new { --ink: var(--brand) } :root { --paper: blue; --brand: red } "
         "@media print { b.new { --ink: lime } }</style><b class='button new'>a",
         "<style>html { background: blue }</style><b style='color: red'>a"},
        {"<style>p { background: var(--paperColor, red) !important } .new { --paperColor: var(--off) blue; --off: "
         "initial } "
         "p::before { --mark: \"a\"; content: var(--mark) }</style><p class=new style='background: blue'>b",
         "<p style='background: red'>ab"},
        {"<style>:root { --ink: inherit; --none: } b { color: var(--ink) } i { color: var(--none) }</style>"
         "<p style='color: red'>a<b>b</b><i>c",
         "<p style='color: red'>a<b>b</b><i>c"},
        {"<style>p { --ink: var(--paper); --paper: var(--ink); color: hsl(0, 100%, calc(40% + var(--more))) }</style>"
         "<p style='--more: 10%; background: var(--paper)'>a",
         "<p style='color: red'>a"},
        {"<style>p { --health: 60; --gap: 9px; background: red }</style>"
         "<p style='width: calc((var(--health) / 2) * 1%)'>a<p style='width: calc(90% - var(--gap))'>b"
         "<p style='width: calc(60% / 3)'>c",
         "<style>p { background: red }</style><p style='width: 30%'>a<p>b"
         "<p style='width: 20%'>c"},
        {"<p style='--hue: 120; --light: 60%; background: hsl(calc(var(--hue) * 2 - 240), 100%, calc(var(--light) - "
         "10%))'>a",
         "<p style='background: red'>a"},
        {"<style>.tab { display: none } #second:checked ~ .tab, b:not(:disabled) { display: block }</style>"
         "<input type=radio><input type=radio id=second checked><p class=tab>a<b>b",
         "<input type=radio><input type=radio><p>a<b style='display: block'>b"},
        {"<style media=\"print\">p { color: red }</style><style media='screen, print'>b { color: red }</style><p>a<b>b",
         "<p>a<b style='color: red'>b"},
        {"<style>*::before { box-sizing: border-box } ul::before { content: \"Top\" } li:nth-child(odd) { color: red }"
         "</style><ul><li>a</li><li>b</li></ul>",
         "<ul>Top<li style='color: red'>a</li><li>b</li></ul>"},
        {"<style>li:nth-child(-n + 2) { color: red } li:nth-child(n+4) { display: none }</style>"
         "<ul><li>a<li>b<li>c<li>d<li>e</ul>",
         "<ul><li style='color: red'>a<li style='color: red'>b<li>c</ul>"},
        {"<style>:where(p, b) { color: red } b:is(.new) { color: blue }</style><p>a<b class=new>b",
         "<p style='color: red'>a<b style='color: blue'>b"},
        {"<div style='position: relative; width: 99px; overflow: hidden; height: 90px'><b style='position: absolute; "
         "right: 20px'>Low tide and high tide",
         "<div style='padding-left: 20px; width: 79px'><b>Low tide and high tide"},
        {"<div style='position: relative; box-sizing: border-box; height: 40px; padding: 9px'><p style='position: "
         "absolute; bottom: 0; left: 0; margin: 0; width: 50px; height: 20px; background: red'>",
         "<div style='padding-top: 20px'><p style='margin: 0; width: 50px; height: 20px; background: red'>"},
        {"<img width=40 height=20 src='data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQ"
         "d1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC'>",
         "<img width=40 height=20 style='background: red'>"},
        {"<img width=40 height=20 src='data:image/webp;base64,UklGRhwAAABXRUJQVlA4TA8AAAAvAUAAAAcQ/Y/+ByKi/wEA'>",
         "<img width=40 height=20 style='background: red'>"},
        {"<img width=40 height=20 "
         "src='data:image/jpeg;base64,/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABALDA4MChAODQ4SERATGCgaGBYW"
         "GDEjJR0oOjM9PDkzODdASFxOQERXRTc4UG1RV19iZ2hnPk1xeXBkeFxlZ2P/wAALCAABAAEBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAABv/"
         "EABQQ"
         "AQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8APv/Z'>",
         "<img width=40 height=20 style='background: #404040'>"},
        {"<style>p { width: 3px; height: 9px; margin: 0; background: url(data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAA"
         "AAIAAAABCAIAAAB7QOjdAAAAD0lEQVR4nGNgYPj/n4EBAAcAAf8DN59tAAAAAElFTkSuQmCC) 1px 0 }</style><p>",
         "<style>p { float: left; width: 1px; height: 9px; margin: 0; background: red }</style>"
         "<p><p style='background: blue'><p>"},
        {"<table width=200><tr><td>Size<td>Size", "<table width=200><tr><td width=50%>Size<td width=50%>Size"},
        {"<table width=200><tr><td width=40>a<td>Size<td>Size",
         "<table width=200><tr><td width=40>a<td width=76>Size<td width=76>Size"},
        {"<center><table><td>a</table></center>", "<table style='margin: 0 auto'><td>a"},
        {"<div style='float: right; padding: 5px; box-sizing: border-box'><a style='padding: 0 9px'>a b</a></div>",
         "<div style='float: right; padding: 5px 14px'>a b</div>"},
        {"<style>p { float: right; width: auto } i { display: inline-block } b { padding: 0 9px }</style>"
         "<p><i>a <b>b</b></i><b>c d</b>",
         "<style>p { float: right; width: 200px; text-align: right } b { padding: 0 9px }</style><p><i>a "
         "<b>b</b></i><b>c d</b>"},
        {"<style>html, body { display: inline }</style><p style='float: left; margin: 0'><b style='padding: 0 9px'>a "
         "b</b>",
         "<style>html, body { display: inline }</style><p style='float: left; margin: 0; width: 99px'><b "
         "style='padding: 0 9px'>a "
         "b</b>"},
        {"<div style='width: 80px'><div style='float: left'><b style='padding: 0 18px'>a</b> a a a a a a a "
         "a</div></div>",
         "<div style='width: 80px'><b style='padding: 0 18px'>a</b> a a a a a a a a</div>"},
        {"<table cellpadding=9><tr><th>a<td><table cellpadding='0'><tr><td>b</table></table>",
         "<table><tr><th style='padding: 9px'>a<td style='padding: 9px'><table><tr><td style='padding: 0'>b"},
        {"<style>thead { background: navy; color: white }</style><table><thead><tr><th>a<tbody><tr><td>b</table>",
         "<table><tr style='background: navy; color: white'><th>a<tr><td>b</table>"},
        {"<style>.py-2\\.5 { padding: 9px 0 } .md\\:w-1\\/2:not(.new) > p, b { color: red }</style>"
         "<div class='py-2.5 md:w-1/2'><p>a",
         "<div style='padding: 9px 0; color: red'><p>a"},
        {"<style>.hidden { display: none } .sm\\:block { display: block }</style><p class='hidden sm:block'>a", "<p>a"},
        {"<script>a < b // It's</script><p>(width >= 9em)<!-- It's --><p>(width >= 9em)",
         "<p>&#40;width >= 9em)<p>&#40;width >= 9em)"},
        {"soft&shy;hyphen&#8203;s", "softhyphens"},
        {"..\\..\\saves color: #ff000080; display: flex; <b title='>' style='color: #f00f'>(width >= 9em)</b>",
         "..&#92;..&#92;saves color&#58; #ff000080; display&#58; flex; <b style='color: red'>&#40;width >= 9em)</b>"},
        {"a<span style='color: transparent'>b</span>", "a<span style='visibility: hidden'>b</span>"},
        {"<p style='background: linear-gradient(to top, #eee, #fff)'>a", "<p style='background: #eee'>a"},
        {"<p style='background: linear-gradient(white, blue 90%)'>a", "<p style='background: blue'>a"},
        {"<div style='color: red'><p style='color: unset'>a", "<div style='color: red'><p>a"},
        {"<p style='background-image: linear-gradient(#eee, #fff)'>a", "<p style='background: #eee'>a"},
        {"<p style='background-image: linear-gradient(rgba(255, 0, 0, 1), hsl(0 50% 50% / 1))'>a",
         "<p style='background: red'>a"},
        {"<p style='background-image: linear-gradient(rgba(255, 0, 0, 0.9), rgba(0, 0, 255, 0.8))'>a",
         "<p style='background: rgba(255, 0, 0, 0.9)'>a"},
        {"<p style='background-color: red; background-image: linear-gradient(#fff3, transparent)'>a",
         "<p style='background: red'>a"},
        {"<p style='background: red url(x) center / 50px auto no-repeat'>a", "<p style='background: red'>a"},
        {"<style>p { background: url(\"x\") center/cover,red }</style><p>a", "<p style='background: red'>a"},
        {"<p style='background-image: linear-gradient(rgba(0, 0, 0, .5), rgba(0, 0, 0, .5)), url(x)'>a",
         "<p style='background: black'>a"},
        {"<p style='background: linear-gradient(rgba(0, 0, 0, .1), rgba(0, 0, 0, 10%)), url(x)'>a",
         "<p style='background: rgba(0, 0, 0, .1)'>a"},
        {"<p style='background: linear-gradient(rgba(0, 0, 0, 0), rgba(0, 0, 0, .8)), url(x)'>a",
         "<p style='background: black'>a"},
        {"<p style='background: linear-gradient(rgba(0, 0, 0, 0), #000), url(x)'>a", "<p style='background: black'>a"},
        {"<p style='background: linear-gradient(#0000, #000c), url(x)'>a", "<p style='background: black'>a"},
        {"<p style='background: linear-gradient(black, rgba(0, 0, 0, 0)), url(x)'>a", "<p style='background: black'>a"},
        {"<p style='background: linear-gradient(transparent 20%, #00f)'>a",
         "<p style='background: rgba(0, 0, 255, 0.6)'>a"},
        {"<p style='background: linear-gradient(#00f8, #000)'>a", "<p style='background: rgba(0, 0, 255, .533)'>a"},
        {"<style>p { background: linear-gradient(red, red), url(\"data:image/svg+xml,%3Cg transform='scale(2)'/%3E\") }"
         " b { color: blue }</style><p>a<b>b",
         "<p style='background: red'>a<b style='color: blue'>b"},
        {"<style>p { background: linear-gradient(red, red), url('data:image/svg+xml,<g/>') }"
         " b { color: blue }</style><p>a<b>b",
         "<p style='background: red'>a<b style='color: blue'>b"},
        {"<p>His background: red, blue / 2", "<p>His background&#58; red, blue / 2"},
        {"<p style='background: linear-gradient(red, blue); background-clip: text; color: transparent'>a", "<p>a"},
        {"<p style='background: hsl(120 100% 25% / 20%)'>a", "<p style='background: rgba(0, 128, 0, 0.2)'>a"},
        {"<p style='background: oklch(63.7% 0.237 25.331); color: oklch(0.546 .245 262.881 / 1)'>a",
         "<p style='background: #fb2c36; color: #155dfc'>a"},
        {"<style>p { --stops: var(--via, var(--way), var(--from) var(--gap)); --way: to right in oklab; "
         "background-image: linear-gradient(var(--stops)) } .new { --from: oklch(63.7% 0.237 25.331) } "
         "@property --gap { syntax: '*'; initial-value: 0% }</style><p class=new>a",
         "<p style='background: #fb2c36'>a"},
        {"<p style='background: unset; color: initial; border: 1px solid currentColor'>a",
         "<p style='border: 1px solid black'>a"},
        {"<style>p { color: rgb(255 0 0 / 1); background: #ffff0033 }</style><p>#1234",
         "<p style='color: red; background: rgba(255, 255, 0, 0.2)'>#1234"},
        {"<style>@layer base, more; @layer more { @media screen { p { color: red } } } b { color: blue "
         "}</style><p>a<b>b",
         "<p style='color: red'>a<b style='color: blue'>b"},
        {"<style>p { color: blue; @media (prefers-color-scheme: dark) { background: lime; color: red } }</style><p>a",
         "<p style='color: blue'>a"},
        {"<style>.it\\'s { margin: 0 } b, p { color: lime; /* It's { */ &.new, i & { color: blue } > i { color: red } "
         "@media screen { margin: 0 } } b { color: red }</style><p>a<i>b</i><b>c</b><p class=new>d",
         "<p style='color: lime; margin: 0'>a<i style='color: red'>b</i><b style='color: red'>c</b>"
         "<p style='color: blue; margin: 0'>d"},
        {"<style>:root { --ink: #fff } body { background: black; color: var(--ink) } p { background: color-mix(in "
         "oklab, "
         "rgb(0 0 255 / 1), red 20%); color: color-mix(in srgb, var(--ink) 60%, black) } b { color: light-dark(lime, "
         "red) } "
         "i { color: color-mix(in srgb, currentColor 70%, transparent); background: color-mix(in srgb, red 20%, "
         "transparent) }</style><p>a<b>b<i>c",
         "<body style='background: black'><p style='background: #3300cc; color: #999999'>a<b style='color: "
         "lime'>b<i style='background: rgba(255, 0, 0, 0.2)'>c"},
        {"<style>@import url('css2?family=Inter:wght@400;700'); p { color: red }</style><p>a",
         "<p style='color: red'>a"},
        {"<style><!-- p { color: red } --></style><p>a", "<p style='color: red'>a"},
        {"<style>@media (prefers-color-scheme: dark) { body { background: black } }</style>a", "a"},
        {"<div style='position: sticky; top: 20px'>a</div>b", "<div>a</div>b"},
        {"<style>p { height: 9px; display:flex } b { display: inline-grid !important } "
         "i { height: 40px; overflow: hidden; display: -webkit-box\n            }</style><p style='padding: "
         "9px'>a<b>b</b><p>c<i>d",
         "<p style='padding: 9px'>a<b style='display: inline-block; margin-left: 0.5em'>b</b><p>c<i style='display: "
         "block'>d"},
        {"<div style='display: flex; position: relative'><i style='position: absolute; width: 9px; height: 30px; "
         "background: red'></i><b style='z-index: 1; left: -99px'>a</b></div>",
         "<div style='position: relative'><i style='position: absolute; width: 9px; height: 30px; "
         "background: red'></i><b style='position: relative; display: inline-block'>a</b></div>"},
        {"<ul style='display: flex; padding: 0; background: red'><li style='float: left; display: block'>a</ul>b",
         "<ul style='padding: 0; background: red'><li style='display: block'>a</ul>b"},
        {"<div style='padding: 20px; overflow: hidden; background: blue'><p style='margin: -20px -20px 0; color: "
         "red'>a",
         "<div style='padding: 0 0 20px; background: blue'><p style='margin: 0; color: red'>a"},
        {"<div style='position: relative; padding: 20px; overflow: hidden; background: blue'><b style='position: "
         "absolute; "
         "top: -9px; left: 0; width: 9px; height: 18px; background: red'></b><p style='margin: -20px -20px 0'>a",
         "<div style='position: relative; padding: 0 0 20px; background: blue'><b style='position: absolute; "
         "top: 0; left: 0; width: 9px; height: 9px; background: red'></b><p style='margin: 0'>a"},
        {"<style>div { padding: 20px; overflow: hidden; background: blue } p { margin: -20px -20px 0; color: red }"
         "</style>a<h6 id=start>a</h6><div><p>b</div><div style='position: fixed; top: 60px'><p>c</div><hr "
         "style='height: 200px'>",
         "<style>div { padding: 20px; background: blue } p { margin: -20px -20px 0; color: red }"
         "</style>a<h6 id=start>a</h6><div><p>b</div><div style='position: fixed; top: 60px'><p>c</div><hr "
         "style='height: 200px'>"},
        {"<p style='background: red linear-gradient(rgba(255, 255, 255, 0.2), transparent)'>a"
         "<p style='background: lime linear-gradient(red, red)'>b",
         "<p style='background: red'>a<p style='background: red'>b"},
        {"<style>:root { --gradient: linear-gradient(red, red) } p { background-image: var(--gradient) }</style><p>a",
         "<p style='background: red'>a"},
        {"<p style='background: red; display: flex; height: 30px'>", "<p style='background: red; height: 30px'>"},
        {"<p style='background-color: RGBA(255, 0, 0, 1)'>a", "<p style='background: red'>a"},
        {"<style>:root { --line: 9px solid #ff0000ff } p { border: var(--line); border-color: hsl(0, 100%, 50%) blue }"
         "</style><p>a<b style='border: var(--line)'>b",
         "<style>p, b { border: 9px solid red } p { border-left-color: blue; border-right-color: blue "
         "}</style><p>a<b>b"},
        {"<style>:root { --paper: #ffff0033 } p { background: var(--paper, lime) }</style>"
         "<p style='border: 1px solid var(--line, #0000)'>a",
         "<p style='background: rgba(255, 255, 0, 0.2); border: 1px solid transparent'>a"},
        {"<style>.my--no:hover {} p { --o: 1; color: rgb(255 0 0/var(--o,1)); "
         "background: var( --no, var(--none, rgb(0, 0, 255))) }</style><p>a",
         "<p style='color: red; background: blue'>a"},
        {"<BODY BGCOLOR=black text='FFFFFF' link=\"lime\"><p>a <a href=x>b</a>",
         "<body style='background: black; color: white'><p>a <a href=x style='color: lime'>b</a>"},
        {MakePage("1 < 2\n<b>c", "text/plain; charset=utf-8", ""), "<pre>1 &lt; 2\n&lt;b&gt;c</pre>"},
        {MakePage("\n1 < 2\n<b>c", "", "file:///LICENSE"), "<pre>1 &lt; 2\n&lt;b&gt;c</pre>"},
        {MakePage("a\n<b>c", "", "file:///help.HTML#top"), "a <b>c"},
        {MakePage("a\n<b>c", "Text/HTML", "http://host/help"), "a <b>c"},
        {MakePage("\xEF\xBB\xBF <p>a\n<b>c", "application/octet-stream", "http://host/help"), "<p>a <b>c"},
        {"<hr style='width: 50%'>", "<hr style='margin-left: 25%; margin-right: 25%'>"},
        {"<div style='width: 9px; height: 9px; background: red; border: 9px solid red'>",
         "<div style='width: 27px; height: 27px; background: red'>"},
        {MakePage("\xFF\xD8\xFF", "", "http://host/a.jpg"), MakePage("\x89PNG", "", "http://host/a.jpg")},
        {MakePage(std::string_view("RIFF\0\0\0\0WAVE", 12), "", ""),
         MakeErrorPage("This kind of file cannot be shown.")},
        {MakePage("%PDF-1.4\n", "application/pdf", ""), MakeErrorPage("This kind of file cannot be shown.")}};
    for (const auto& [html, other] : same) EXPECT_EQ(DrawPage(html), DrawPage(other)) << html;

    const std::pair<std::string, std::string> different[] = {
        {"x<sup>2</sup>", "x<small>2</small>"},
        {"<s>new</s>", "new"},
        {"<u>new</u>", "new"},
        {"<p style='position: fixed; left: 50%; background: red; transform: translateX(-200px)'>a", ""},
        {"<ul><li>a</ul>", "<ul style='list-style: none'><li>a</ul>"},
        {"<table border=1><td>a", "<table border=0><td>a"}};
    for (const auto& [html, other] : different) EXPECT_NE(DrawPage(html), DrawPage(other)) << html;
}

TEST_F(WebViewTest, PhotosAreShapedAndFadedAsInABrowser) {
    const std::string file =  // Of four colours side by side, twice as wide as high.
        "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAQAAAACCAIAAADwyuo0AAAAFElEQVR42mP4z8DA"
        "AMb//0MZUA4Aep8J9x7TI9wAAAAASUVORK5CYII=";
    const std::string photo = "<img src='" + file + "' style='vertical-align: top; ";
    const std::pair<std::string, std::string> same[] = {
        {"<div>" + photo + "width: 40px; height: 75%'></div>a", "<div>" + photo + "width: 40px; height: 20px'></div>a"},
        {"<div style='height: 30px'><a>" + photo + "width: 40px; height: 100%'></a></div>a",
         photo + "width: 40px; height: 30px'><br>a"},
        {"<div style='width: 2px'>" + photo + "width: calc(50% + 9px)' height=2>" + photo +
             "max-width: min(100%, 9px)'></div>",
         "<div style='width: 2px'>" + photo + "width: 100%'>" + photo + "width: 100%'></div>"},
        {photo + "width: 20px; height: 20px; object-fit: cover'>a",
         "<b style='display: inline-block; vertical-align: top; width: 20px; height: 20px; overflow: hidden'>" + photo +
             "width: 40px; height: 20px; margin-left: -10px'></b>a"},
        {"<div>" + photo + "width: 40px; height: 100%; max-height: 10px; object-fit: contain'></div>a",
         "<div>" + photo + "width: 20px; height: 10px; padding: 0 10px'></div>a"},
        {photo + "width: 40px; height: 40px; object-fit: contain'>a",
         photo + "width: 40px; height: 20px; padding: 10px 0'>a"},
        {photo + "opacity: 0'>a", photo + "'>a"},  // A script would show it.
        {"<style>body { margin: 0 } p::before { content: ''; position: absolute; top: 0; left: 0; width: 40px; "
         "height: 20px; opacity: 0.2; background: url(" +
             file + ") 0 0 / 40px 20px }</style><p>a",
         "<body style='margin: 0'><div style='opacity: 0.4'>" + photo +
             "position: absolute; top: 0; left: 0; width: 40px; opacity: 0.5'></div><p>a"}};
    for (const auto& [html, other] : same) EXPECT_EQ(DrawPage(html), DrawPage(other)) << html;
    EXPECT_THAT(DrawPage("<body style='margin: 0'>" + photo + "opacity: 0.2'>")[0], IsNearColor(255, 204, 204));
}

TEST_F(WebViewTest, PhotosTakeTheirRoomBeforeTheyAreDecoded) {
    using namespace std::string_literals;
    // Only the heads.
    const std::map<std::string, std::string> files = {
        {"/a.jpg", "\xFF\xD8\xFF\xC0\0\x11\x08\x0B\xB8\x0F\xA0"s},
        {"/plain.webp", "RIFF\0\0\0\0WEBPVP8 \0\0\0\0\0\0\0\x9D\x01\x2A\xA0\x0F\xB8\x0B\0"s},
        {"/lossless.webp", "RIFF\0\0\0\0WEBPVP8L\0\0\0\0\x2F\x9F\xCF\xED\x02\0\0\0\0\0\0"s},
        {"/extended.webp", "RIFF\0\0\0\0WEBPVP8X\0\0\0\0\0\0\0\0\x9F\x0F\0\xB7\x0B\0\0"s},
    };
    const TestServer server([&](TestServer::Client& client) {
        const std::string request = client.ReadRequest();
        const size_t start = request.find('/');
        client.Respond(files.at(request.substr(start, request.find(' ', start) - start)));
    });
    PageResources resources;
    for (const auto& [path, head] : files)
        EXPECT_TRUE(WaitUntil([&] {
            RunLoopSource::PollAll();
            return resources.GetPictureSize(server.GetURL(path)) == Vector2f(4000, 3000);
        })) << path;
}

TEST_F(WebViewTest, ALinkMayLeadToAPictureOrToAPlaceInThePage) {
    std::atomic<int> requests = 0, rings = 0;
    const TestServer server([&](TestServer::Client& client) {
        const std::string request = client.ReadRequest();
        if (request.starts_with("GET /green.png") || request.starts_with("GET /page?green"))
            return client.Respond(MakeGreenDot());
        if (request.starts_with("GET /old/"))
            return client.Respond("<meta http-equiv=\"refresh\" content=\"0; URL='../page'\">");
        if (request.starts_with("GET /moved")) return client.Respond("", "302 Found", "Location: /page\r\n");
        if (request.starts_with("GET /ring"))
            return client.Respond("<meta content='1;url=ring" + std::to_string(++rings) + "' http-equiv=refresh>");
        ++requests;
        client.Respond(R"(<body style='margin: 0'><a style='display: block; height: 50px' href=#low>Down</a>
            <div style='height: 900px; background: linear-gradient(#f008, #f008), url(green.png) 200px 400px'></div><h1 id=low name=deep style='background: blue'>Low</h1>
            <a style='display: block; height: 900px' href='?green'>See</a>)");
    });
    // Pages may send the reader on, but not for ever.
    m_Controller.Load(server.GetURL("/ring"));
    WaitForPage();
    // The place in a page that was left is none in the next one.
    m_Controller.Load(server.GetURL("/page#deep"));
    WaitForPage();
    requests = 0;
    m_Controller.Load(server.GetURL("/old/"));
    WaitForPage();
    EXPECT_THAT(GetShownColor(100, 100), IsNearColor(136, 119, 0)) << "tiled and tinted";
    for (const bool isNew : {false, true}) {
        isNew ? m_Controller.Load(server.GetURL("/moved#d%65ep")) : m_App.Tap({160, 480 - 40});
        WaitForPage();
        EXPECT_THAT(GetShownColor(300, 20), IsNearColor(0, 0, 255)) << isNew;
        EXPECT_EQ(requests, isNew ? 2 : 1);
    }
    // The page that the finger meant has gone, or the game has lost the focus.
    for (const bool isNew : {true, false}) {
        m_App.Press(1, {160, 480 - 300});
        if (isNew) m_Controller.Load(server.GetURL("/page#deep"));
        WaitForPage();
        m_App.SetFocus(isNew);
        m_App.Release(1);
        WaitForPage();
        EXPECT_THAT(GetShownColor(300, 20), IsNearColor(0, 0, 255)) << isNew;
    }
    m_App.Tap({160, 480 - 300});
    WaitForPage();
    EXPECT_THAT(GetShownColor(0, 16), IsNearColor(0, 255, 0));
    EXPECT_THAT(GetShownColor(160, 200), IsNearColor(255, 255, 255));

    // An empty element stands where the next one does, and "top" needs none.
    for (const char* place : {"<a name=low></a>\n<h1 ", "<p><a name=low></a></p><h1 ", "<h1 id=low "}) {
        WebPage page(std::string("<body style='margin: 0'><div style='height: 900px; background: red'></div>") + place +
                         "style='margin: 0; background: blue'>Low</h1><p style='height: 900px'>",
                     "");
        page.GoTo("low");
        EXPECT_THAT(page.GetPicture({320, 100}, 1).GetPixels()[320 * 30 - 1], IsNearColor(0, 0, 255)) << place;
        page.GoTo("Top");
        EXPECT_THAT(page.GetPicture({320, 100}, 1).GetPixels()[320 * 30 - 1], IsNearColor(255, 0, 0)) << place;
    }

    // A new layout keeps the reader at the place, but must not take one who has scrolled on back to it.
    BackgroundPage page("<div style='padding-top: 300%; background: red'></div><p id=low style='height: 900px'>", "");
    page.GoTo("low");
    const auto getColor = [&](Vector2f size) {
        page.GetPicture(size, 1);
        EXPECT_TRUE(WaitUntil([&] { return page.Update(), !page.IsLoading(); }));
        return page.GetPicture(size, 1)->GetPixels()[320 * 50 + 160];
    };
    EXPECT_THAT(getColor({320, 100}), IsNearColor(255, 255, 255));
    EXPECT_THAT(getColor({640, 100}), IsNearColor(255, 255, 255));
    page.Scroll(-2000);
    EXPECT_THAT(getColor({320, 100}), IsNearColor(255, 0, 0));
    EXPECT_THAT(getColor({320, 90}), IsNearColor(255, 0, 0));

    // Where the page stands still around a box that should be scrolled, that is within reach, too.
    for (const char* box : {"height: 100%", "position: fixed; top: 0; bottom: 0; width: 100%"}) {
        WebPage guide(
            Format("<style>html, body { height: 100%%; overflow: hidden }</style><div style='overflow: auto; %s'>"
                   "<p style='height: 900px'>a</p><p style='height: 200px; background: red'>",
                   box),
            "");
        guide.GetPicture({320, 100}, 1);
        guide.Scroll(2000);
        EXPECT_THAT(guide.GetPicture({320, 100}, 1).GetPixels()[320 * 50 + 160], IsNearColor(255, 0, 0)) << box;
    }
}

TEST_F(WebViewTest, ATapLeavesTheStylesAsTheyAre) {
    WebPage page("<style>:root { --paper: red } p { background: var(--paper) } p:hover { color: blue }</style><p>a",
                 "");
    const std::vector<ColorRGBA32> before = page.GetPicture({320, 100}, 1).GetPixels();
    page.FindLink({160, 25});
    page.Scroll(0);
    EXPECT_EQ(page.GetPicture({320, 100}, 1).GetPixels(), before);
}

TEST_F(WebViewTest, APictureOfSixteenBitsIsNoBrighter) {
    constexpr std::string_view kGray(
        "\x89\x50\x4E\x47\x0D\x0A\x1A\x0A\x00\x00\x00\x0D\x49\x48\x44\x52\x00\x00\x00\x01\x00\x00\x00\x01\x10"
        "\x00\x00\x00\x00\x6A\xEE\x47\x16\x00\x00\x00\x0B\x49\x44\x41\x54\x78\xDA\x63\xF0\xF3\x03\x00\x00\xED"
        "\x00\x9D\x06\xF8\xC5\xBF\x00\x00\x00\x00\x49\x45\x4E\x44\xAE\x42\x60\x82",
        68);
    const TestServer server([&](TestServer::Client& client) { client.ReadRequest(), client.Respond(kGray); });
    m_Controller.Load(server.GetURL());
    WaitForPage();
    EXPECT_THAT(GetShownColor(0, 16), IsNearColor(0x4E, 0x4E, 0x4E));
}

TEST_F(WebViewTest, AFailureShowsInRedAndOnlyCloseResumesTheGame) {
    m_Controller.Load("http://127.0.0.1:1/");
    WaitForPage();
    SaveShownPicture(m_App, "web-error");
    EXPECT_TRUE(ShowsError());
    EXPECT_THAT(MakeErrorPage("<img>"), testing::HasSubstr("An error occurred:<br>&#60;img&#62;</font>"));

    m_App.SetFocus(false);
    m_App.SetFocus(true);
    m_App.Tap({160, 33});
    EXPECT_EQ(GetPlayerState(), PlayerState::kPaused);
    m_App.Tap({160, 31});
    EXPECT_EQ(GetPlayerState(), PlayerState::kRunning);
    EXPECT_FALSE(m_Controller.GetView().IsPresented());

    std::make_unique<WebViewController>()->Load("http://127.0.0.1:1/");
    EXPECT_EQ(GetPlayerState(), PlayerState::kRunning) << "it was dropped with its page open";
}

std::string MakeEndlessPage() {
    std::string html = "<style>div { float: left; padding: 4px }</style>";
    for (int i = 0; i < 300; ++i) html += "<div>Dusk falls over the plateau";
    return html;
}

TEST_F(WebViewTest, TheGameGoesOnWhileAPageIsLaidOut) {
    std::atomic<bool> isSent = false;
    const TestServer server([&](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond(MakeEndlessPage());
        isSent = true;
    });
    for (const bool isPatient : {false, true}) {
        isSent = false;
        m_Controller.Load(server.GetURL());
        ASSERT_TRUE(WaitUntil([&] { return m_App.GetController().Repaint(), isSent.load(); }));
        m_App.RunFrames(10);
        EXPECT_TRUE(m_Controller.GetView().IsLoading());
        if (isPatient) {
            m_App.clock.Advance(20);
            WaitForPage();
            EXPECT_TRUE(ShowsError());
        }
        m_App.Tap({160, 16});
        EXPECT_EQ(GetPlayerState(), PlayerState::kRunning);
        EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "a process still works on a page that is closed";
    }
}

TEST(WebPage, ItsProcessEndsWithAGameThatIsKilled) {
    const auto dieWithPageOpen = [] {
        BackgroundPage page(MakeEndlessPage(), "");
        page.GetPicture({320, 400}, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(300));  // Now it is at work.
        std::raise(SIGKILL);
    };
    prctl(PR_SET_CHILD_SUBREAPER, 1);  // What it leaves becomes a child of this process.
    EXPECT_EXIT(dieWithPageOpen(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_TRUE(WaitUntil([] { return waitpid(-1, nullptr, WNOHANG) > 0; }));
}

TEST(WebPage, ItsProcessHoldsNoConnectionThatTheGameCloses) {
    int ends[2];
    ASSERT_EQ(pipe2(ends, O_NONBLOCK), 0);
    BackgroundPage page(MakeEndlessPage(), "");
    page.GetPicture({320, 400}, 1);
    close(ends[1]);
    char byte;
    EXPECT_TRUE(WaitUntil([&] { return read(ends[0], &byte, 1) == 0; }));
    close(ends[0]);
}

TEST_F(WebViewTest, APageThatCrashesTheRendererBecomesAnError) {
    const TestServer server([](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond("<style>html { display: table-cell }</style>Text");
    });
    m_Controller.Load(server.GetURL());
    WaitForPage();
    EXPECT_TRUE(ShowsError());
}

}  // namespace
}  // namespace vexil
