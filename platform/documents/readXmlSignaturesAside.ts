import { builtFile } from '../threads/builtFile';
import { ThreadPool } from '../threads/ThreadPool';
import { readXmlSignatures, type XmlSignature } from './xmlSignature';

/** What is shorter takes less time than a thread needs to start. */
const LARGE = 500_000;

const pool = new ThreadPool(() => builtFile('xmlThread.js'), 2);

/** As `readXmlSignatures`; nobody stands still while a large document is read. */
export async function readXmlSignaturesAside(text: string): Promise<(XmlSignature | string)[]> {
  return text.length < LARGE
    ? readXmlSignatures(text)
    : (pool.run(text) as Promise<(XmlSignature | string)[]>);
}
