/*
 * Draws the encryption settings as two choice fields and a tick, fully controlled by the caller.
 * Values come in as props and each change goes out through a handler; nothing is kept here. Stored
 * values pass through keyOrFirst before they are used, both as the selected key of a field and to
 * look up the label for the summary.
 */
import type { SignProfile } from '../../types/signProfile';
import { ChoiceField } from '../common/fields/ChoiceField';
import { FieldRow } from '../common/fields/FieldRow';
import { FormSection } from '../common/fields/FormSection';
import { TickLine } from '../common/fields/TickLine';
import { ALGORITHMS, FILE_ENCODINGS, keyOrFirst } from './texts';

/**
 * With folds set, the summary joins the two labels and, if source files are to be deleted, a third
 * text. When deleteSourceFiles is false, filter drops that entry, so two labels and one comma
 * remain.
 */
interface EncryptionParamsEditorProps extends Pick<
  SignProfile,
  'encryptionAlgorithm' | 'fileEncoding' | 'deleteSourceFiles'
> {
  readonly handleChangeEncryptionAlgorithm: (value: string) => void;
  readonly handleChangeFileEncoding: (value: string) => void;
  /**
   * Gets no new value, unlike the two handlers above, so the caller has to flip the stored flag
   * itself.
   */
  readonly handleChangeSourceFileDeleting: () => void;
  /**
   * Locks both fields and the tick. The two flags below lock one field each and cannot unlock it
   * while this one is set.
   */
  readonly disabledAll?: boolean;
  readonly disabledEncryptionAlgorithm?: boolean;
  readonly disabledFileEncoding?: boolean;
  /**
   * The component then returns false, which React renders as nothing.
   */
  readonly hide?: boolean;
  /** The section is folded at first, and shows a summary of the chosen values. */
  readonly folds?: boolean;
}

/** Form section for encryption settings. The caller stores the values. */
export const EncryptionParamsEditor = ({
  encryptionAlgorithm,
  fileEncoding,
  deleteSourceFiles,
  handleChangeEncryptionAlgorithm,
  handleChangeFileEncoding,
  handleChangeSourceFileDeleting,
  disabledAll,
  disabledEncryptionAlgorithm,
  disabledFileEncoding,
  hide,
  folds,
}: EncryptionParamsEditorProps) =>
  !hide && (
    <FormSection
      title="Параметры шифрования"
      summary={
        folds &&
        [
          ALGORITHMS[keyOrFirst(ALGORITHMS, encryptionAlgorithm)],
          FILE_ENCODINGS[keyOrFirst(FILE_ENCODINGS, fileEncoding)],
          deleteSourceFiles && 'исходные файлы удаляются',
        ]
          .filter(Boolean)
          .join(', ')
      }
    >
      <FieldRow>
        <ChoiceField
          label="Алгоритм шифрования"
          width={210}
          value={keyOrFirst(ALGORITHMS, encryptionAlgorithm)}
          choices={ALGORITHMS}
          disabled={disabledAll || disabledEncryptionAlgorithm}
          onChange={handleChangeEncryptionAlgorithm}
        />
        <ChoiceField
          label="Кодировка файлов"
          width={210}
          value={keyOrFirst(FILE_ENCODINGS, fileEncoding)}
          choices={FILE_ENCODINGS}
          disabled={disabledAll || disabledFileEncoding}
          onChange={handleChangeFileEncoding}
        />
      </FieldRow>
      <TickLine
        label="Удалить исходные файлы после шифрования"
        checked={deleteSourceFiles}
        disabled={disabledAll}
        onChange={handleChangeSourceFileDeleting}
      />
    </FormSection>
  );
