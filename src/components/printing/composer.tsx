/** Runs as a web worker: composing holds whatever thread it is done on, a long report for seconds. */
import bold from '@expo-google-fonts/inter/700Bold/Inter_700Bold.ttf?url';
import regular from '@expo-google-fonts/inter/400Regular/Inter_400Regular.ttf?url';
import { pdf } from '@react-pdf/renderer';
import type { ComposeAnswer, ComposeOrder } from './composeInWorker';
import { registerFonts } from './fonts';
import { ReportDocument } from './report/ReportDocument';
import { StampDocument } from './StampDocument';

registerFonts({ regular, bold });

async function compose({ id, stamp, report }: ComposeOrder): Promise<void> {
  const blob = await pdf(stamp ? <StampDocument {...stamp} /> : <ReportDocument {...report} />).toBlob();
  const bytes = new Uint8Array(await blob.arrayBuffer());
  self.postMessage({ id, bytes } satisfies ComposeAnswer, { transfer: [bytes.buffer] });
}

self.addEventListener('message', ({ data }: MessageEvent<ComposeOrder>) => {
  compose(data).catch((error: unknown) =>
    self.postMessage({ id: data.id, failure: String(error) } satisfies ComposeAnswer),
  );
});
