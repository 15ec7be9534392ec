/*
 * Checks which paths `filesOf` finds in a command line started from `/home/anna`. The rows rely on
 * the disk: `/usr` must exist and `/home/anna/README` must not.
 */
import { expect, it } from 'vitest';
import { filesOf } from './commandLine';

it.each([
  ['договор.pdf /srv/b.p7s', ['/home/anna/договор.pdf', '/srv/b.p7s']],
  ['--logcrypto ../a.pdf --later b', ['/home/a.pdf', '/home/anna/b']],
  ['file:///srv/%D0%B0%20%D0%B1.sig b.pdf', ['/srv/а б.sig', '/home/anna/b.pdf']],
  // The first name is encoded in windows-1251.
  ['file:///srv/%C4%EE%E3+1%2F2.pdf b.pdf', ['/srv/\ufffd\ufffd\ufffd+1\ufffd2.pdf', '/home/anna/b.pdf']],
  ['README a.pdf', []],
  ['file:///usr a.pdf', ['/usr', '/home/anna/a.pdf']],
  ['a. b.pdf', []],
  ['quorvex://sign?file=a.pdf', []],
  ['--logcrypto', []],
  ['', []],
])('finds the files of the command line "%s"', async (line, files) => {
  // Dropping empty parts turns the empty line into no arguments, instead of one empty argument.
  expect(await filesOf({ args: line.split(' ').filter(Boolean), folder: '/home/anna' })).toEqual(files);
});
