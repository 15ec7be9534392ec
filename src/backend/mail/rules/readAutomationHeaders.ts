import { fieldValue, splitEntity, structuredField } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { letterSource } from '../letters/letterSource';
import { arrivalDate } from '../sync/processing/allowedRuleActions';
import { throwIfServerUnreachable } from './throwIfServerUnreachable';

/** What the headers of a letter say about its sender (RFC 3834) and date. */
export interface AutomationHeaders {
  /** True if a program has sent the letter. Answering or forwarding it could start an endless loop. */
  readonly isAutomatic: boolean;
  /** True for mailing lists, bulk mail and letters with an empty return path. Rules do not answer them. */
  readonly isBulk: boolean;
  /** The Date header, unchanged; empty if there is none. */
  readonly date: string;
  /** See `arrivalDate`. */
  readonly arrivedOn?: Date;
}

export async function readAutomationHeaders(previewId: number): Promise<AutomationHeaders> {
  const source = await letterSource(previewId);
  if (!source) {
    await throwIfServerUnreachable(previewId);
    throw new Error('Письма нет ни на этом устройстве, ни на сервере');
  }
  const entity = await splitEntity(await wholeOf(source));
  const said = (name: string): string => structuredField(entity, name).value.toLowerCase();
  return {
    isAutomatic: !['', 'no'].includes(said('auto-submitted')) || said('content-type') === 'multipart/report',
    isBulk:
      ['bulk', 'list', 'junk'].includes(said('precedence')) ||
      fieldValue(entity.fields, 'list-id') !== '' ||
      fieldValue(entity.fields, 'return-path') === '<>',
    date: fieldValue(entity.fields, 'date'),
    arrivedOn: arrivalDate((name) => fieldValue(entity.fields, name)),
  };
}
