#include "ports/JackServer.h"

#include <jack/jack.h>

std::shared_ptr<JackServer> JackServer::Find() {
    jack_set_error_function([](const char*) {});  // the library reports a missing server on the console
    jack_set_info_function([](const char*) {});
    std::shared_ptr<JackServer> server(new JackServer);
    server->client_ = jack_client_open("zephseq", JackNoStartServer, nullptr);
    if (!server->client_) return nullptr;
    const auto count = [](jack_nframes_t, void* self) {
        ++static_cast<JackServer*>(self)->cycle_;
        return 0;
    };
    jack_set_process_callback(server->client_, count, server.get());
    const auto end = [](void* self) { static_cast<JackServer*>(self)->ended_ = true; };
    jack_on_shutdown(server->client_, end, server.get());
    if (jack_activate(server->client_) != 0) return nullptr;
    return server;
}

JackServer::~JackServer() {
    if (client_) jack_client_close(client_);
}
