/*
 * Renders the security settings of one mail account and passes each change to `save` right away,
 * without a submit button. The controls are drawn from the account's `safety` values and keep no
 * copy of their own, so they show a new value once the account has it. The certificate takes
 * another path: `SignCertificate` asks the store to open the certificates panel, and only the
 * removal of a certificate is saved from here.
 */
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import type { MailAccountRecord } from '../../types/mailAccount';
import { FormSection } from '../common/fields/FormSection';
import { LinkButton } from '../common/actions/LinkButton';
import { RadioLines } from '../common/fields/RadioLines';
import { SwitchLine } from '../common/fields/SwitchLine';
import { useTabRoute } from '../shell/tabPlace';
import { CertificateLine } from '../signProfiles/CertificateLine';
import { EditAndRemove } from '../signProfiles/SignCertificateEditCard';
import { MailStorageOptions } from './MailStorageOptions';
import { SettingsPage } from './SettingsPage';
import { STORAGE, STORAGE_HINT } from './storageTexts';
import { useAccount } from './useAccount';

/** Settings for signing and encrypting letters, and for storing received ones. */
export function MailSecurityTab({ accountId }: { readonly accountId: number }) {
  const { account, save } = useAccount(accountId);
  const safety = account.mailAccountSafetyParams;
  // Passes only the fields that change and relies on `save` to merge them with the others of
  // `mailAccountSafetyParams`. Nothing here waits for the result.
  const change = (changes: Partial<MailAccountRecord['mailAccountSafetyParams']>): void =>
    void save({ mailAccountSafetyParams: changes });
  // A plain function that returns an element, not a component. A component defined inside the
  // render would be a new type each time, and its switch would be remounted. The new value is the
  // opposite of the rendered one: if `addElectronicSign` is shown as true, `{ addElectronicSign:
  // false }` is saved.
  const switchOf = (
    name: 'encryptOutgoingLetters' | 'addElectronicSign' | 'addSignInfoToLetters',
    label: string,
    disabled?: boolean,
  ) => (
    <SwitchLine
      {...{ label, disabled }}
      checked={safety[name]}
      onChange={() => change({ [name]: !safety[name] })}
    />
  );
  // The storage choice is kept in two flags. If both are true, "decrypted" wins, and if neither
  // is, no option is selected. Choosing "encrypted" writes both, `inDecryptedForm` as false and
  // `inEncryptedForm` as true, so a choice made here never leaves them equal.
  return (
    <SettingsPage as="div">
      <FormSection title="Безопасность почты">
        {switchOf('encryptOutgoingLetters', 'Шифровать содержимое и вложения исходящих сообщений')}
        {switchOf('addElectronicSign', 'Добавлять электронную подпись к исходящим сообщениям')}
      </FormSection>
      <FormSection title="Сертификат подписи">
        <SignCertificate
          accountId={accountId}
          certificate={safety.certificate}
          remove={() => change({ certificate: {}, addSignInfoToLetters: false })}
        />
        {switchOf(
          'addSignInfoToLetters',
          'Отображать информацию об электронной подписи в исходящих письмах',
          !safety.certificate?.category,
        )}
      </FormSection>
      <FormSection title="Шифрование исходящих сообщений">
        <RadioLines
          label="Шифрование исходящих сообщений"
          value={safety.encryptOutgoingForMyself ? 'both' : 'recipient'}
          choices={{
            both: 'Использовать сертификат получателя и сертификат подписи почтового аккаунта',
            recipient: 'Использовать только сертификат получателя',
          }}
          onChange={(choice) => change({ encryptOutgoingForMyself: choice === 'both' })}
        />
      </FormSection>
      <FormSection title="Хранение входящих зашифрованных сообщений">
        <RadioLines
          label="Хранение входящих зашифрованных сообщений"
          value={safety.inDecryptedForm ? 'decrypted' : safety.inEncryptedForm ? 'encrypted' : undefined}
          choices={{
            decrypted: 'Хранить входящие сообщения в расшифрованном виде',
            encrypted: 'Хранить входящие сообщения в зашифрованном виде',
          }}
          onChange={(choice) =>
            change({ inDecryptedForm: choice === 'decrypted', inEncryptedForm: choice === 'encrypted' })
          }
        />
      </FormSection>
      <FormSection title={STORAGE} hint={STORAGE_HINT}>
        <MailStorageOptions
          isErased={safety.eraseMailFromServer}
          choices={{
            erase: 'Удалять оригиналы почтовых сообщений с сервера',
            keep: 'Не удалять оригиналы почтовых сообщений с сервера',
          }}
          onChange={(eraseMailFromServer) => change({ eraseMailFromServer })}
        />
      </FormSection>
    </SettingsPage>
  );
}

interface SignCertificateProps extends Pick<MailAccountRecord['mailAccountSafetyParams'], 'certificate'> {
  readonly accountId: number;
  /**
   * The caller also turns off `addSignInfoToLetters` in the same change. Its switch is disabled
   * without a certificate, so the user could not turn it off afterwards.
   */
  readonly remove: () => void;
}

function SignCertificate({ accountId, certificate, remove }: SignCertificateProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // An empty object counts as no certificate, because `category` is what is tested. If the
  // provider is missing, a stored certificate is not shown either: the user gets the link for
  // choosing one, without the button for removal.
  const isShown = certificate?.category && !isProviderMissing;

  // Serves both the first choice and a replacement; only a certificate that is shown is passed
  // along in `addCert`. The chosen certificate does not come back to this component.
  // `typeOperation` is what ties the request to the account, for example `mailAccount.7` for
  // account 7, so its format must match what the receiver of the choice expects.
  const choose = (): void => {
    const data = { sortBy: 'subjectFriendlyName', sortDirection: 'ASC' } as const;
    dispatch(userActions.changeSortParams({ index: route, data }));
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификат подписи',
        typeCertificates: ['MY'],
        addCert: isShown ? [certificate] : [],
        typeOperation: `mailAccount.${accountId}`,
      }),
    );
  };
  return isShown ? (
    <div style={{ maxWidth: 640 }}>
      <CertificateLine certificate={certificate}>
        <EditAndRemove editTitle="Заменить" edit={choose} remove={remove} />
      </CertificateLine>
    </div>
  ) : (
    <LinkButton onClick={choose} sx={{ display: 'block', minHeight: 32 }}>
      Выбрать сертификат
    </LinkButton>
  );
}
