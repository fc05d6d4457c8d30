// Requests as the maker's servers know them.

#pragma once

#include <string>

inline std::string PostRequest(const std::string& host, const std::string& path,
                               const std::string& contentType, const std::string& body) {
  return "POST " + path + " HTTP/1.1\r\n" +                           //
         "Content-Length: " + std::to_string(body.size()) + "\r\n" +  //
         "Content-Type: " + contentType + "\r\n" +                    //
         "Host: " + host + "\r\n" +                                   //
         "Accept: */*\r\n" +                                          //
         "Accept-Encoding: identity;q=1.0, *;q=0\r\n" +               //
         "Connection: Close\r\n\r\n" + body;
}
