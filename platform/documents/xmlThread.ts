/** A thread that reads the signatures of large XML documents. */
import { answerCalls } from '../threads/answerCalls';
import { readXmlSignature } from './xmlSignature';

answerCalls(async (call) => {
  try {
    return { result: readXmlSignature(...(call as Parameters<typeof readXmlSignature>)) };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
});
