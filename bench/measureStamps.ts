import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { DataFormat } from '../platform/crypto';
import { testWorld } from '../platform/crypto/test/openssl';
import { installHolder } from '../platform/crypto/test/providerFolder';
import type { ProcessFileResult } from '../src/types/batches';

const FILES = 2000;
const PAGES = 40;

async function aContract(): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  for (let page = 0; page < PAGES; page++) {
    const lines = Array.from(
      { length: 50 },
      (_, line) => `Page ${page + 1}, line ${line + 1} of the contract`,
    );
    document.addPage().drawText(lines.join('\n'), { x: 50, y: 780, size: 9, lineHeight: 14 });
  }
  return document.save();
}

/** Processor time of each thread of this process in seconds, by thread id. */
const timesOfThreads = (): Map<string, number> =>
  new Map(
    readdirSync('/proc/self/task').map((id) => {
      const [spent] = readFileSync(`/proc/self/task/${id}/schedstat`, 'latin1').split(' ');
      return [id, Number(spent) / 1e9];
    }),
  );

/** Measures a batch of contracts that are signed and get a printed stamp on each page. */
export async function measureStamps(home: string): Promise<void> {
  const { processFile } = await import('../src/backend/batches/processFile');
  const folder = join(home, 'contracts');
  mkdirSync(folder);
  const contract = await aContract();
  const paths = Array.from({ length: FILES }, (_, i) => join(folder, `${i}.pdf`));
  for (const path of paths) writeFileSync(path, contract);
  const picture = execFileSync('pdftoppm', [
    '-jpeg',
    '-singlefile',
    '-scale-to-x',
    '478',
    '-scale-to-y',
    '156',
    paths[0]!,
  ]);
  const imageArea = {
    pagesSelection: 'all',
    pdfMarkedArea: {
      pdfToImg: picture.toString('base64'),
      dimensionsDocument: { horizontalPadding: 50, verticalPadding: 50, width: 239, height: 78 },
    },
  } as const;
  const signer = installHolder(testWorld().issuer.issue({ subject: '/CN=Договоров Пётр' }));
  const signCert = { x509: signer.export(DataFormat.PEM).toString() };
  const requests = paths.map((filePath) => ({
    processOperations: { sign: true },
    signCert,
    tmpDirName: 'stamps',
    filePath,
    callbackChannel: filePath,
    isAddStampToPdf: true,
    imageArea,
    signParams: { signType: 'attached' as const, settingsCMS: {} },
    encryptParams: {},
  }));
  const before = timesOfThreads();
  const start = performance.now();
  let status = '';
  await processFile(requests, (_, data) => {
    if (typeof data === 'object' && 'resultStatus' in data) status = (data as ProcessFileResult).resultStatus;
  });
  const elapsed = (performance.now() - start) / 1000;
  if (status !== 'Операция выполнена успешно') throw new Error(status);
  const spent = [...timesOfThreads()].map(([id, time]) => time - (before.get(id) ?? 0));
  const all = spent.reduce((sum, time) => sum + time, 0);
  console.log(
    `\nsign and stamp ${FILES} PDF files of ${PAGES} pages: ${elapsed.toFixed(1)} s; of the processor ` +
      `${all.toFixed(1)} s, the busiest thread ${Math.max(...spent).toFixed(1)} s`,
  );
}
