import { builtFile } from '../threads/builtFile';
import { ThreadPool } from '../threads/ThreadPool';
import { readXmlSignature, type XmlSignature } from './xmlSignature';

/** What is shorter takes less time than a thread needs to start. */
const LARGE = 500_000;

const pool = new ThreadPool(() => builtFile('xmlThread.js'), 2);

/** As `readXmlSignature`; nobody stands still while a large document is read. */
export async function readXmlSignatureAside(
  ...call: Parameters<typeof readXmlSignature>
): Promise<XmlSignature | undefined> {
  return call[0].length < LARGE
    ? readXmlSignature(...call)
    : (pool.run(call) as Promise<XmlSignature | undefined>);
}
