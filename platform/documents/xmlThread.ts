/** A thread that reads the signatures of large XML documents. */
import { answerCalls } from '../threads/answerCalls';
import { readXmlSignature } from './xmlSignature';

answerCalls(async (text) => {
  try {
    return { result: readXmlSignature(text as string) };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
});
