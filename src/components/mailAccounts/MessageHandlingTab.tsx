import type { AssertEmpty } from '../../shared/assertNever';
import type { HandlingSwitch } from '../../shared/mail/mailAccounts';
import { FormSection } from '../common/fields/FormSection';
import { RadioLines } from '../common/fields/RadioLines';
import { SwitchLine } from '../common/fields/SwitchLine';
import { SettingsPage } from './SettingsPage';
import { useAccount } from './useAccount';

const SWITCHES = {
  'Обработка сообщений': [
    ['lettersGrouping', 'Группировать письма в цепочки'],
    ['markAsRead', 'Отмечать как прочитанное при просмотре в области чтения'],
  ],
  'Запрос уведомлений': [
    ['noticeDelivery', 'Запрашивать уведомление о доставке для всех исходящих сообщений'],
    ['noticeRead', 'Запрашивать уведомление о прочтении для всех исходящих сообщений'],
    ['hideReports', 'Скрывать уведомления'],
  ],
} as const;

/** If this does not compile, add the new switch to `SWITCHES`, or here if the page does not show it. */
export type Unlisted = AssertEmpty<
  Exclude<
    HandlingSwitch,
    (typeof SWITCHES)[keyof typeof SWITCHES][number][0] | 'imagesDisplay' | 'newLetterNotification'
  >
>;

const ANSWERS = {
  always: 'Всегда отправлять уведомления о прочтении для любого полученного сообщения',
  never: 'Никогда не отправлять уведомления о прочтении',
  request: 'Каждый раз спрашивать, следует ли отправить уведомление о прочтении',
};

/** Settings for reading letters, and for delivery and read receipts. */
export function MessageHandlingTab({ accountId }: { readonly accountId: number }) {
  const { account, save } = useAccount(accountId);
  const habits = account.mailAccountCommonParams ?? {};
  return (
    <SettingsPage as="div">
      {Object.entries(SWITCHES).map(([title, lines]) => (
        <FormSection key={title} title={title}>
          {lines.map(([name, label]) => (
            <SwitchLine
              key={name}
              label={label}
              checked={habits[name]}
              onChange={() => void save({ mailAccountCommonParams: { [name]: !habits[name] } })}
            />
          ))}
        </FormSection>
      ))}
      <FormSection title="Отправка уведомлений о прочтении">
        <RadioLines
          label="Отправка уведомлений о прочтении"
          value={habits.sendNoticeRead as keyof typeof ANSWERS | undefined}
          choices={ANSWERS}
          onChange={(sendNoticeRead) => void save({ mailAccountCommonParams: { sendNoticeRead } })}
        />
      </FormSection>
    </SettingsPage>
  );
}
