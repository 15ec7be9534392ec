import { builtFile } from '../threads/builtFile';
import { ThreadPool } from '../threads/ThreadPool';
import { readXmlSignatures, type XmlSignature } from './xmlSignature';

/** In characters. Shorter documents are read faster than a thread starts. */
const LARGE = 500_000;
/** A document with more references counts as longer, because each one costs a pass. Ordinary signatures have at most three. */
const FEW_REFERENCES = 3;

const pool = new ThreadPool(() => builtFile('xmlThread.js'), 2);

/** Like `readXmlSignatures`, but reads large documents in a thread, so that the calling process stays responsive. */
export async function readXmlSignaturesInThread(text: string): Promise<(XmlSignature | string)[]> {
  const references = text.match(/Reference\s*>/g)?.length ?? 0;
  return text.length * Math.max(1, references / FEW_REFERENCES) < LARGE
    ? readXmlSignatures(text)
    : (pool.run(text) as Promise<(XmlSignature | string)[]>);
}
