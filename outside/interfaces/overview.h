// What a person sees first: every drive with its health, its features and the updates offered.

#pragma once

// Waits for the end of a scan. Throws when the service doesn't take part.
void ShowOverview();
