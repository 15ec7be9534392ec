/** Worker thread that reads the signatures of large XML documents. */
import { answerCalls } from '../threads/answerCalls';
import { readXmlSignatures } from './xmlSignature';

answerCalls(async (text) => {
  try {
    return { result: readXmlSignatures(text as string) };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
});
