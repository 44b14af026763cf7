/*
 * Runs a small TCP or TLS server inside the test's process and cuts the process off from the
 * outside where that could disturb a test. One thread accepts connections and starts another for
 * each client, which runs the test's function on it. Sockets of clients stay open until the server
 * is destroyed, and the destructor wakes, joins and closes in that order. Name lookups of the
 * whole program pass through the function at the end, which lets one host hang.
 */
#include "tests/support/TestServer.h"

#include <dlfcn.h>
#include <netdb.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <unistd.h>

#include <atomic>
#include <csignal>

namespace vexil {
namespace {

// Atomic because lookups may run on any thread while the test reads the count.
std::atomic<int> gLostLookups = 0;

/// A proxy of the host's must not come between a test and its server.
[[maybe_unused]] const bool kHasNoProxy = [] {
    // This runs while the program's globals are set up, before main and so before a test makes a
    // request.
    for (const char* name : {"http_proxy", "https_proxy", "all_proxy", "HTTP_PROXY", "HTTPS_PROXY", "ALL_PROXY"})
        unsetenv(name);
    return true;
}();

SSL_CTX* MakeTLSContext(const std::string& certificatePath) {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const uint8_t*>("localhost"), -1, -1, 0);
    // Subject and issuer are the same and the key signs itself, so a client accepts the
    // certificate only if it is told to trust the saved file.
    X509_set_issuer_name(certificate, name);
    X509_sign(certificate, key, EVP_sha256());

    BIO* file = BIO_new_file(certificatePath.c_str(), "w");
    PEM_write_bio_X509(file, certificate);
    BIO_free(file);

    SSL_CTX* context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_use_certificate(context, certificate);
    SSL_CTX_use_PrivateKey(context, key);
    // The context holds references of its own, so these can go.
    X509_free(certificate);
    EVP_PKEY_free(key);
    return context;
}

}  // namespace

int CountLostLookups() {
    return gLostLookups;
}

std::string TestServer::Client::ReadUntil(std::string_view end) {
    std::string text;
    // It reads one byte at a time so as to take nothing beyond the end, which leaves a request's
    // body for the next call. A closed connection or an error also ends the loop.
    for (char c; !text.ends_with(end) && (m_TLS ? SSL_read(m_TLS, &c, 1) : read(m_Socket, &c, 1)) == 1;) text += c;
    return text;
}

void TestServer::Client::Write(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count =
            m_TLS ? SSL_write(m_TLS, bytes.data(), bytes.size()) : write(m_Socket, bytes.data(), bytes.size());
        // The client has left. A test may well want that, so the rest is dropped without an error.
        if (count <= 0) return;
        bytes.remove_prefix(count);
    }
}

void TestServer::Client::Respond(std::string_view body, const std::string& status, const std::string& headers) {
    // Each of the extra headers must bring its own line end, because the empty line that closes
    // the head follows at once.
    Write("HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
          headers + "\r\n");
    Write(body);
}

TestServer::TestServer(std::function<void(Client&)> serve, const std::string& certificatePath)
    : m_Serve(std::move(serve)), m_Listener(socket(AF_INET, SOCK_STREAM, 0)) {
    // Without this, writing to a client that has hung up would end the process instead of
    // returning an error.
    std::signal(SIGPIPE, SIG_IGN);
    if (!certificatePath.empty()) m_TLS = MakeTLSContext(certificatePath);

    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    if (bind(m_Listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(m_Listener, 16) != 0) std::abort();
    // The port was 0 in the call to bind, so only the socket itself knows which one it got.
    getsockname(m_Listener, reinterpret_cast<sockaddr*>(&address), &size);
    m_Port = ntohs(address.sin_port);

    m_Acceptor = std::thread([this] {
        for (int client; (client = accept(m_Listener, nullptr, nullptr)) >= 0;) {
            // Only this thread touches the list until the destructor has joined it, so it needs no
            // lock.
            m_Clients.emplace_back(client, [this, client] { Serve(client); });
        }
    });
}

void TestServer::Serve(int socket) {
    Client client;
    client.m_Socket = socket;
    if (m_TLS) SSL_set_fd(client.m_TLS = SSL_new(m_TLS), socket);
    if (!m_TLS || SSL_accept(client.m_TLS) == 1) m_Serve(client);
    SSL_free(client.m_TLS);
    // This tells the client that the answer is over. The socket is not closed here: its number
    // could be given to another connection, which the destructor would then shut down.
    shutdown(socket, SHUT_WR);
}

TestServer::~TestServer() {
    // Shutting the listener down makes accept fail, which ends the acceptor's loop. After that no
    // client can be added to the list. Shutting down each client in turn wakes a thread that still
    // waits in a read, so the join returns.
    shutdown(m_Listener, SHUT_RDWR);
    m_Acceptor.join();
    close(m_Listener);
    for (auto& [socket, thread] : m_Clients) {
        shutdown(socket, SHUT_RDWR);
        thread.join();
        close(socket);
    }
    SSL_CTX_free(m_TLS);
}

}  // namespace vexil

/// Takes the place of the system's function in the whole program.
extern "C" int getaddrinfo(const char* host, const char* service, const addrinfo* wanted, addrinfo** found) {
    if (host && std::string_view(host) == vexil::kLostHost) {
        // Counted before the wait, so that a test can see a lookup that is still under way.
        ++vexil::gLostLookups;
        sleep(30);
        return EAI_AGAIN;
    }
    // RTLD_NEXT skips this definition and finds the one it hides.
    static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    return system(host, service, wanted, found);
}
