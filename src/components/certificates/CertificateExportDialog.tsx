/*
 * Asks how a certificate is to be exported and hands the answer to `exportCertificate` as one
 * order. The outer component handles opening, closing and the buttons, while the inner form holds
 * the choices and the password. On submit the form is checked first; only a complete order closes
 * the dialog and starts the export. The password is required only when the private key goes along,
 * and the encoding is offered only when it does not.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import FormHelperText from '@mui/material/FormHelperText';
import Typography from '@mui/material/Typography';
import { useId, useState } from 'react';
import { certificateInWords } from '../../shared/certificates/certificateNames';
import { exportCertificate } from '../../store/certificates/exportCertificate';
import { useAppDispatch } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { ChoiceField } from '../common/fields/ChoiceField';
import { DialogFrame } from '../common/dialogs/DialogFrame';
import { PasswordField } from '../common/fields/PasswordField';
import { useLastDefined } from '../common/dialogs/useLastDefined';
import { useSavedForm } from '../common/fields/useSavedForm';
import { useTabRoute } from '../shell/tabPlace';

export interface KeyExport {
  readonly certificate: PkiItem;
  /** Whether the private key can be exported; undefined if that is unknown. */
  readonly canTakeKey: boolean | undefined;
}

interface CertificateExportDialogProps {
  /** The dialog is open while this is defined. */
  readonly of: KeyExport | undefined;
  /**
   * Called on cancelling, and also by the form just before the export starts.
   */
  readonly close: () => void;
}

/**
 * The field works with these string keys; the form turns "yes" into true and "no" into false.
 */
const KEY_CHOICES = { yes: 'Экспортировать закрытый ключ', no: 'Не экспортировать закрытый ключ' };
/**
 * The keys are also the type of the encoding in the form's state, so an encoding added here is
 * accepted there too.
 */
const ENCODINGS = { 'BASE-64': 'BASE-64', DER: 'DER' };

/** Asks in which form a certificate is to be exported, and whether with its private key. */
export function CertificateExportDialog({ of, close }: CertificateExportDialogProps) {
  // `isOpen` follows `of`, but the contents follow `shown`, so that the form does not depend on
  // `of` at the moment it becomes undefined.
  const shown = useLastDefined(of);
  // The submit button is drawn among the dialog's actions, outside the form element, and this id
  // ties the two together.
  const form = useId();
  return (
    <DialogFrame
      isOpen={of !== undefined}
      close={close}
      title="Экспорт сертификата"
      actions={
        <>
          <Button variant="outlined" onClick={close}>
            Отмена
          </Button>
          <Button variant="contained" type="submit" form={form}>
            Выполнить
          </Button>
        </>
      }
    >
      {shown && <ExportForm {...shown} id={form} close={close} />}
    </DialogFrame>
  );
}

interface ExportFormProps extends KeyExport {
  readonly id: string;
  readonly close: () => void;
}

/**
 * An unknown `canTakeKey` disables the key choice just as false does. The note that the key was
 * created without the right to export appears only for false, and only if the certificate has a
 * key.
 */
function ExportForm({ certificate, canTakeKey, id, close }: ExportFormProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [encodingType, setEncodingType] = useState<keyof typeof ENCODINGS>('BASE-64');
  const [exportPrivateKey, setExportPrivateKey] = useState(false);
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  // Decides which of the two password fields shows a message: "missing" belongs to the first,
  // "different" to the confirmation.
  const [error, setError] = useState<'missing' | 'different'>();

  const { form } = useSavedForm({
    id,
    // Returns the order, or undefined to stop the submit. An empty password gives "missing", "abc"
    // with "abd" gives "different", and two equal passwords give undefined. The result blocks the
    // export only when the private key is included, because otherwise the password fields are not
    // shown.
    check: () => {
      const wrong = password === '' ? 'missing' : password === repeated ? undefined : 'different';
      setError(wrong);
      return exportPrivateKey && wrong
        ? undefined
        : { certificate, encodingType, exportPrivateKey, password };
    },
    // Closes first, so the dialog does not stay open while the export runs.
    save: (order) => {
      close();
      return dispatch(exportCertificate(route, order));
    },
  });

  return (
    <Box component="form" {...form} sx={{ display: 'flex', flexDirection: 'column', gap: 2 }}>
      <Typography component="p" variant="body2">
        {certificateInWords(certificate)}
      </Typography>
      <Typography component="p" variant="subtitle2">
        Формат файла:{' '}
        {exportPrivateKey
          ? 'Файл обмена личной информацией PKCS#12 (PFX).'
          : `X509 (.CER) в кодировке ${encodingType}.`}
      </Typography>
      <div>
        <ChoiceField
          label="Экспорт закрытого ключа вместе с сертификатом:"
          value={exportPrivateKey ? 'yes' : 'no'}
          choices={KEY_CHOICES}
          disabled={!canTakeKey}
          onChange={(choice) => setExportPrivateKey(choice === 'yes')}
        />
        {certificate.key && canTakeKey === false && (
          <FormHelperText>Ключ создан без права экспорта</FormHelperText>
        )}
      </div>
      {exportPrivateKey ? (
        <div>
          <PasswordField
            label="Пароль для защиты закрытого ключа:"
            placeholder="Пароль"
            value={password}
            error={error === 'missing' ? 'Введите пароль' : undefined}
            onChange={(text) => {
              setPassword(text);
              // Typing removes the message about an empty password at once. "different" stays
              // until the next submit, when both fields are compared again.
              if (error === 'missing') setError(undefined);
            }}
          />
          <PasswordField
            label="Подтверждение пароля:"
            placeholder="Подтверждение пароля"
            value={repeated}
            error={error === 'different' ? 'Пароли не совпадают' : undefined}
            onChange={setRepeated}
          />
        </div>
      ) : (
        <ChoiceField
          label="Тип кодировки:"
          value={encodingType}
          choices={ENCODINGS}
          onChange={setEncodingType}
        />
      )}
    </Box>
  );
}
