/** Runs as a web worker, because creating a long report blocks its thread for seconds. */
import bold from '@expo-google-fonts/inter/700Bold/Inter_700Bold.ttf?url';
import regular from '@expo-google-fonts/inter/400Regular/Inter_400Regular.ttf?url';
import { pdf } from '@react-pdf/renderer';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import type { ComposeAnswer, ComposeOrder } from './composeInWorker';
import { registerFonts } from './fonts';
import { ReportDocument } from './report/ReportDocument';
import { StampDocument } from './StampDocument';

registerFonts({ regular, bold });

/**
 * Characters that the font Inter lacks: its only letters are Latin, Greek and Cyrillic. They are replaced by "□", because the PDF
 * renderer would print wrong characters.
 */
const LETTERS_WITHOUT_FACE = /[\u0530-\u1cff\u2c00-\u{10ffff}]/gu;

const printable = <Contents,>(contents: Contents): Contents =>
  JSON.parse(JSON.stringify(contents), (_, value: unknown) =>
    typeof value === 'string' ? showDirectionMarks(value).replace(LETTERS_WITHOUT_FACE, '□') : value,
  ) as Contents;

async function compose(order: ComposeOrder): Promise<void> {
  const { id, stamp, report } = printable(order);
  const blob = await pdf(stamp ? <StampDocument {...stamp} /> : <ReportDocument {...report} />).toBlob();
  const bytes = new Uint8Array(await blob.arrayBuffer());
  self.postMessage({ id, bytes } satisfies ComposeAnswer, { transfer: [bytes.buffer] });
}

self.addEventListener('message', ({ data }: MessageEvent<ComposeOrder>) => {
  compose(data).catch((error: unknown) =>
    self.postMessage({ id: data.id, failure: String(error) } satisfies ComposeAnswer),
  );
});
