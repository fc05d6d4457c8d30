// Tests mostly run as root, whom the rights of files don't stop. The product's users are stopped.

#pragma once

#include <linux/capability.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

// From now on, this thread and whatever it starts may do with a file what its owner may.
inline void ObeyRightsOfFiles() {
  if (geteuid() != 0) return;
  __user_cap_header_struct process{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3];
  syscall(SYS_capget, &process, rights);
  for (const int right : {CAP_DAC_OVERRIDE, CAP_DAC_READ_SEARCH}) {
    prctl(PR_CAPBSET_DROP, right);
    rights[0].effective &= ~(1u << right);
  }
  syscall(SYS_capset, &process, rights);
}
