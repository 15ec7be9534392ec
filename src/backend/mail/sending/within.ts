import type { ErrorMsg } from '../../../types/errors';

/** The record with one more function that its failure has gone through. */
export const within = <Failure extends ErrorMsg>(functionName: string, record: Failure): Failure => ({
  ...record,
  text: `${functionName}: ${record.text ?? ''}`,
});
