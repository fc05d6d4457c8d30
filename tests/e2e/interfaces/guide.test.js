// The program that docs/interfaces.md prints, as its reader runs it.
'use strict';
const assert = require('node:assert/strict');
const {spawn} = require('node:child_process');
const fs = require('node:fs');
const path = require('node:path');
const readline = require('node:readline');
const {test} = require('node:test');
const {application, folder, macctl} = require('../../support/node/mac.js');

const page = fs.readFileSync(path.join(__dirname, '../../../docs/interfaces.md'), 'utf8');
const talserver = path.join(application, 'Contents/Service/Tools/talserver/bin/talserver');

// Where the build is, and as a program of its own. `says` gives the next line that fits.
const run = (program, ...given) => {
  const env = {...process.env, MAC_EXECUTABLE: undefined};
  const child = spawn(program, given, {cwd: folder, env, stdio: ['ignore', 'pipe', 'inherit']});
  test.after(() => child.kill());
  const lines = readline.createInterface({input: child.stdout})[Symbol.asyncIterator]();
  return {
    async says(expected) {
      for (;;) {
        const {value, done} = await lines.next();
        assert.ok(!done, `${program} has ended before it said ${expected}`);
        if (expected.test(value)) return value;
      }
    },
  };
};

test('it shows the drives, backs a folder up, and hears a drive come', async () => {
  fs.symlinkSync(process.env.TALVERON_BUILD, path.join(folder, 'build'));
  fs.writeFileSync(path.join(folder, 'drives.js'), /^```js\n(.*?)^```$/ms.exec(page)[1]);
  fs.mkdirSync(path.join(folder, 'catalogue/files'), {recursive: true});
  fs.mkdirSync(path.join(folder, 'letters'));
  fs.writeFileSync(path.join(folder, 'letters/first'), 'Dear reader');
  macctl('install', application, 'copy');
  macctl('clock', 'speed', 20);
  await run(talserver, 'catalogue').says(/ready/);

  const program = run('node', 'drives.js', 'letters', '1');
  await program.says(/^1: Orvenda SSD 101 2GB$/);
  assert.equal(await program.says(/^backed up/), 'backed up: true');
  macctl('attach', 'usb-nvme');
  await program.says(/^Orvenda Portable SSD Ruvask has come$/);
  await program.says(/^2: Orvenda Portable SSD Ruvask$/);
});
