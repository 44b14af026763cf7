#pragma once

#include <functional>
#include <string>
#include <thread>
#include <vector>

struct ssl_st;
struct ssl_ctx_st;

namespace vexil {

/// Stands for any host while the name server does not answer. Looking it up takes longer than a test may.
inline constexpr const char* kLostHost = "lost.test";
/// How many lookups of it have begun.
int CountLostLookups();

/// A TCP server on loopback, at a port that the system picks. It serves each client on a thread of its own.
class TestServer {
public:
    class Client {
    public:
        /// Up to and including `end`; less if the client leaves first.
        std::string ReadUntil(std::string_view end);
        void Write(std::string_view bytes);
        /// Until the client hangs up.
        void Stall() { ReadUntil("never sent"); }

        /// The head of an HTTP request.
        std::string ReadRequest() { return ReadUntil("\r\n\r\n"); }
        void Respond(std::string_view body, const std::string& status = "200 OK", const std::string& headers = "");

    private:
        friend TestServer;
        int m_Socket = -1;
        ssl_st* m_TLS = nullptr;
    };

    /// With a `certificatePath` it speaks TLS, with a new self-signed certificate for "localhost" that it saves there.
    explicit TestServer(std::function<void(Client&)> serve, const std::string& certificatePath = "");
    ~TestServer();

    /// "127.0.0.1:port"
    std::string GetAddress() const { return "127.0.0.1:" + std::to_string(m_Port); }
    std::string GetURL(const std::string& path = "/") const { return "http://" + GetAddress() + path; }
    int GetPort() const { return m_Port; }

private:
    void Serve(int socket);

    std::function<void(Client&)> m_Serve;
    ssl_ctx_st* m_TLS = nullptr;
    int m_Listener;
    int m_Port;
    std::vector<std::pair<int, std::jthread>> m_Clients;
    std::thread m_Acceptor;
};

}  // namespace vexil
