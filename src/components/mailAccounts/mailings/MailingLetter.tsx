/*
 * Renders the part of the mailing form that describes the letter: recipients, subject, text,
 * signature and the requests for reports. It keeps no copy of the mailing. Values come from
 * `form`, and each edit goes to the parent as a partial change, which comes back with the next
 * rendering. Signatures and recent contacts belong to the account and only serve as choices.
 */
import type { MailingSettings } from '../../../types/mailRules';
import { InfoHint } from '../../common/fields/InfoHint';
import { InputField } from '../../common/fields/InputField';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { TickLine } from '../../common/fields/TickLine';
import { useRecentContacts } from '../../composer/useRecentContacts';
import { CustomSelectSign } from '../CustomSelectSign';
import { RuleRecipientsField } from '../RuleRecipientsField';
import { useAccount } from '../useAccount';

/**
 * The limits for subject and text are enforced through the input fields alone; no error is passed
 * to those fields.
 */
const LONGEST_SUBJECT = 250;
const LONGEST_TEXT = 256;

interface MailingLetterProps {
  readonly accountId: number;
  readonly form: MailingSettings;
  /** What is wrong with the recipients. */
  readonly error?: string;
  /**
   * The second argument names the field whose error may now be shown. Only the recipients pass it,
   * as they are the only input here with an error.
   */
  readonly change: (changes: Partial<MailingSettings>, field?: string) => void;
}

/** Settings for the letter to which each file is attached. */
export function MailingLetter({ accountId, form, error, change }: MailingLetterProps) {
  // An account without stored signatures gives an empty list, so the selection needs no special
  // case.
  const { mailAccountSignParams: signatures = [] } = useAccount(accountId).account;
  const recent = useRecentContacts(accountId);
  // Constants such as [filename] are kept in the form exactly as typed; nothing is filled in here.
  // Both report ticks work independently: each one flips its own flag and leaves the other as it
  // is.
  return (
    <SettingWrapper
      title="3. Сопроводительное Письмо"
      hint={
        'В теме и тексте письма можно использовать константы:\n[filename] - имя файла,\n[date] - дата отправки письма,\n[datetime] дата и время отправки письма.'
      }
    >
      <RuleRecipientsField
        label="Кому:"
        value={form.recipients}
        error={error}
        recent={recent}
        onChange={(recipients) => change({ recipients }, 'recipients')}
      />
      <InputField
        label="Тема:"
        value={form.subject}
        maxLength={LONGEST_SUBJECT}
        onChange={(subject) => change({ subject })}
      />
      <InputField
        label="Текст письма:"
        placeholder="Введите текст"
        value={form.messageText}
        minRows={4}
        maxLength={LONGEST_TEXT}
        onChange={(messageText) => change({ messageText })}
      />
      <CustomSelectSign
        signatures={signatures}
        value={form.messageTextSignId}
        onChange={(messageTextSignId) => change({ messageTextSignId })}
      />
      <div>
        <TickLine
          label="Отследить доставку письма"
          checked={form.enableDeliveryReport}
          onChange={() => change({ enableDeliveryReport: !form.enableDeliveryReport })}
        />
        <div style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
          <TickLine
            label="Запросить подтверждение о прочтении письма"
            checked={form.enableReadReport}
            onChange={() => change({ enableReadReport: !form.enableReadReport })}
          />
          <InfoHint
            about
            text={
              'К письму будет добавлен запрос подтверждения о\u00a0прочтении.\nЗапрос не является гарантией прочтения.\nПри открытии письма получатель увидит сообщение с просьбой отправить уведомление.'
            }
          />
        </div>
      </div>
    </SettingWrapper>
  );
}
