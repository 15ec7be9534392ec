/*
 * Offers the signature standards in one choice field, with a hint on the field and a short note
 * for the standards. The stored value passes through keyOrFirst, and a new choice goes to the
 * caller's handler.
 */
import { ChoiceField } from '../common/fields/ChoiceField';
import { keyOrFirst, STANDARDS } from './texts';

/**
 * The keys must match the stored standard names exactly: 'CAdES-XLT1' has no space here, although
 * the hint text writes it with one.
 */
const NOTES = {
  'CAdES-BES': 'Классическая подпись',
  'CAdES-T': 'Подпись со штампом времени',
  'CAdES-XLT1': 'Усовершенствованная подпись',
  'CAdES-A': 'Подпись с архивным штампом времени',
};

// Non-breaking spaces keep short words on the same line as the next word.
const HINT = [
  'CAdES-BES (CMS) - классическая подпись.',
  'CAdES-T - подпись со\u00a0штампом времени.',
  'CAdES-XLT 1 - подпись с\u00a0доказательствами того, что сертификат подписчика не истек и\u00a0не\u00a0был отозван на\u00a0момент ее создания.',
  'CAdES-A - подпись с\u00a0архивным штампом времени',
].join(' ');

export interface SignStandardProps {
  readonly signatureStandard: string | undefined;
  readonly handleChangeSignStandard: (value: string) => void;
  readonly disabledAll?: boolean;
  /**
   * Locks this field alone, while disabledAll is shared with the rest of the form.
   */
  readonly disabledSignStandard?: boolean;
}

export const SignStandardSelect = ({
  signatureStandard,
  handleChangeSignStandard,
  disabledAll,
  disabledSignStandard,
}: SignStandardProps) => (
  <ChoiceField
    label="Стандарт подписи"
    hint={HINT}
    width={184}
    value={keyOrFirst(STANDARDS, signatureStandard)}
    choices={STANDARDS}
    notes={NOTES}
    disabled={disabledAll || disabledSignStandard}
    onChange={handleChangeSignStandard}
  />
);
