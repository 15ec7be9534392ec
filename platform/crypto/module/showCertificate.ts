import { spawn } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { log } from '../provider/log';

/** Windows has a dialog for certificates that opens files; other systems have none that can be relied on. */
export function showCertificate(der: Uint8Array): boolean {
  if (process.platform !== 'win32') return false;
  const path = join(mkdtempSync(join(tmpdir(), 'certificate-')), 'certificate.cer');
  writeFileSync(path, der);
  const dialog = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'rundll32.exe');
  // Without a listener a dialog that cannot be started would end the whole process.
  spawn(dialog, ['cryptext.dll,CryptExtOpenCER', path], { detached: true, stdio: 'ignore' })
    .on('error', (error) => log('error', 'The dialog for certificates does not open', error))
    .unref();
  return true;
}
