import { join } from 'node:path';
import { run } from '../run';
import type { System } from '../System';
import helper from './helper.ps1?raw';

const powershell = (script: string): string[] => [
  '-NoProfile',
  '-STA',
  '-ExecutionPolicy',
  'Bypass',
  '-EncodedCommand',
  Buffer.from(script, 'utf16le').toString('base64'),
];

export const windows: System = {
  helper: { program: 'powershell.exe', args: powershell(helper), hint: 'Windows PowerShell is missing' },
  open: (what) => run('rundll32.exe', ['url.dll,FileProtocolHandler', what]),
  // Explorer accepts quotes only around the path itself. Its exit code does not show whether it succeeded.
  reveal: (path) => run('explorer.exe', [`/select,"${path}"`], { isVerbatim: true }).catch(() => {}),

  async registerUrlScheme(scheme, command, { appName }) {
    const key = `HKCU\\Software\\Classes\\${scheme}`;
    // Without conhost.exe, Windows would open a console for Node.js, and closing it would end the program.
    const quiet = [join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'conhost.exe'), '--headless'];
    const line = [...quiet, ...command, '%1'].map((word) => `"${word}"`).join(' ');
    await run('reg.exe', ['add', key, '/ve', '/d', `URL:${appName}`, '/f']);
    await run('reg.exe', ['add', key, '/v', 'URL Protocol', '/d', '', '/f']);
    await run('reg.exe', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', line, '/f']);
  },
};
