import { builtFile } from '../threads/builtFile';
import { ThreadPool } from '../threads/ThreadPool';
import { readXmlSignatures, type XmlSignature } from './xmlSignature';

/** What is shorter takes less time than a thread needs to start. */
const LARGE = 500_000;
/** An ordinary signature has no more; each one costs a pass over the document. */
const FEW_REFERENCES = 3;

const pool = new ThreadPool(() => builtFile('xmlThread.js'), 2);

/** As `readXmlSignatures`; nobody stands still while a large document is read. */
export async function readXmlSignaturesInThread(text: string): Promise<(XmlSignature | string)[]> {
  const references = text.match(/Reference\s*>/g)?.length ?? 0;
  return text.length * Math.max(1, references / FEW_REFERENCES) < LARGE
    ? readXmlSignatures(text)
    : (pool.run(text) as Promise<(XmlSignature | string)[]>);
}
