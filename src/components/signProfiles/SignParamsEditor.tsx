/*
 * Lays out the signature settings: standard, encoding, type, file extension, separate packages and
 * the PDF stamp. The component is controlled, so each change goes to a handler and comes back as a
 * prop. The standard is delegated to SignStandardSelect, which receives the remaining props in one
 * spread.
 */
import type { SignProfile } from '../../types/signProfile';
import { ChoiceField } from '../common/fields/ChoiceField';
import { FieldRow } from '../common/fields/FieldRow';
import { FormSection } from '../common/fields/FormSection';
import { InfoHint } from '../common/fields/InfoHint';
import { LinkButton } from '../common/actions/LinkButton';
import { TickLine } from '../common/fields/TickLine';
import { type SignStandardProps, SignStandardSelect } from './SignStandardSelect';
import { keyOrFirst, SIGN_ENCODINGS, SIGN_EXTENSIONS, SIGN_TYPES } from './texts';

/**
 * The non-breaking spaces keep short words and the last phrase from being split at a line end.
 */
const STAMP_HINT =
  'Для PDF-файлов в пакет с\u00a0результатами будет добавлена печатная форма документа с\u00a0визуальным\u00a0штампом подписи.';

/**
 * Extending SignStandardProps is what lets the props be spread into SignStandardSelect; a prop
 * added there becomes part of this form's interface too.
 */
interface SignParamsEditorProps
  extends
    SignStandardProps,
    Pick<
      SignProfile,
      | 'signatureEncoding'
      | 'signType'
      | 'signatureExtension'
      | 'separateArchivesForSignResults'
      | 'isAddStampToPdf'
    > {
  readonly handleChangeSignEncoding: (value: string) => void;
  readonly handleChangeSignType: (value: 'attached' | 'detached') => void;
  readonly handleChangeSignExtension: (value: string) => void;
  /**
   * This handler and the next get no value, so the caller flips the flag.
   */
  readonly handleSeparateArchivesForSignResultsChange: () => void;
  readonly handleAddStampToPdf: () => void;
  /**
   * Reached through a link that is disabled until isAddStampToPdf is set.
   */
  readonly openStampSettings: () => void;
  /**
   * Each of these three flags locks its own field, in addition to disabledAll, which also locks
   * the ticks.
   */
  readonly disabledSignatureEncoding?: boolean;
  readonly disabledSignType?: boolean;
  readonly disabledSignatureExtension?: boolean;
  readonly hide?: boolean;
}

/** Form section for signature settings. The caller stores the values. */
export function SignParamsEditor({
  disabledAll,
  disabledSignatureEncoding,
  disabledSignType,
  disabledSignatureExtension,
  hide,
  ...props
}: SignParamsEditorProps) {
  // Undefined and the empty string both become 'sig'. The value skips keyOrFirst, so an extension
  // outside the table is kept: a stored 'p7x' adds the choice '.p7x' and stays selected, where the
  // other fields would look for a key of their table. For an extension already in the table, the
  // same entry just gets the label with a dot.
  const extension = props.signatureExtension || 'sig';
  if (hide) return null;
  // disabledAll was taken out of props above, so it must be handed to SignStandardSelect
  // separately; disabledSignStandard is still inside the spread.
  return (
    <FormSection title="Параметры подписи">
      <FieldRow>
        <SignStandardSelect {...props} disabledAll={disabledAll} />
        <ChoiceField
          label="Кодировка подписи"
          width={122}
          value={keyOrFirst(SIGN_ENCODINGS, props.signatureEncoding)}
          choices={SIGN_ENCODINGS}
          disabled={disabledAll || disabledSignatureEncoding}
          onChange={props.handleChangeSignEncoding}
        />
        <ChoiceField
          label="Вид подписи"
          width={152}
          value={keyOrFirst(SIGN_TYPES, props.signType)}
          choices={SIGN_TYPES}
          disabled={disabledAll || disabledSignType}
          onChange={props.handleChangeSignType}
        />
        <ChoiceField
          label="Формат файла подписи"
          width={145}
          value={extension}
          choices={{ ...SIGN_EXTENSIONS, [extension]: `.${extension}` }}
          disabled={disabledAll || disabledSignatureExtension}
          onChange={props.handleChangeSignExtension}
        />
      </FieldRow>
      <TickLine
        label="Создавать пакет (архив) для каждого подписываемого документа"
        checked={props.separateArchivesForSignResults}
        disabled={disabledAll}
        onChange={props.handleSeparateArchivesForSignResultsChange}
      />
      <div style={{ display: 'flex', alignItems: 'center', flexWrap: 'wrap', columnGap: 8 }}>
        <TickLine
          label="Добавить печатную форму для PDF-файлов"
          checked={props.isAddStampToPdf}
          disabled={disabledAll}
          onChange={props.handleAddStampToPdf}
        />
        <InfoHint text={STAMP_HINT} />
        <LinkButton disabled={!props.isAddStampToPdf} onClick={props.openStampSettings} sx={{ ml: 1 }}>
          Настроить штамп
        </LinkButton>
      </div>
    </FormSection>
  );
}
