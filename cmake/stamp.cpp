// The version that stands in every program, library and add-on, for readers that never load it.
extern "C" {
extern const char codeVersionStamp[];
__attribute__((used)) const char codeVersionStamp[] = "mac-code-version=" CODE_VERSION ";";
}
