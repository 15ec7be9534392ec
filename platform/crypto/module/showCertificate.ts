import { spawn } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { log } from '../provider/log';

/** Opens the certificate dialog of Windows. Returns false on other systems, where no such dialog can be relied on. */
export function showCertificate(der: Uint8Array): boolean {
  if (process.platform !== 'win32') return false;
  const path = join(mkdtempSync(join(tmpdir(), 'certificate-')), 'certificate.cer');
  writeFileSync(path, der);
  const dialog = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'rundll32.exe');
  // Without an error listener, the whole process would crash if the dialog cannot be started.
  spawn(dialog, ['cryptext.dll,CryptExtOpenCER', path], { detached: true, stdio: 'ignore' })
    .on('error', (error) => log('error', 'The dialog for certificates does not open', error))
    .unref();
  return true;
}
