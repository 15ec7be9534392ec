/*
 * Shows the stored settings of one account on three tabs, with its switches and radio groups
 * disabled. `PAGES` pairs each tab title with the component that draws the page, and the index of
 * the shown tab picks from it. Each page gets the whole account and reads its own group of
 * parameters from it. The switches of the last page come from the table `HABITS`, which the
 * compiler checks against the known switch names.
 */
import { useId, useState } from 'react';
import type { AssertEmpty } from '../../../shared/assertNever';
import type { HandlingSwitch } from '../../../shared/mail/mailAccounts';
import { useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { Facts } from '../../common/panels/Facts';
import { PanelBody } from '../../common/layout';
import { PageTabs } from '../../common/panels/PageTabs';
import { PanelSection } from '../../common/panels/PanelSection';
import { RadioLines } from '../../common/fields/RadioLines';
import { SwitchLine } from '../../common/fields/SwitchLine';
import { TabPanel } from '../../common/panels/TabPanel';
import { CertificateLine } from '../../signProfiles/CertificateLine';
import { TickBox } from '../../theme/TickBox';

/**
 * Shared by all the blocks of facts, so that their values start at the same distance from the left
 * in every section.
 */
const LABEL_WIDTH = 110;

/**
 * The order here is the order of the tabs. Titles and components are both read from this table, so
 * a new page needs only a new entry. `as const` keeps each entry a pair; without it, `[1]` could
 * also be a string by its type and could not be rendered as a component.
 */
const PAGES = [
  ['Подключение', Connection],
  ['Безопасность', Security],
  ['Общие', Handling],
] as const;

interface AccountProps {
  readonly account: MailAccountRecord;
}

/** Read-only view of an account's settings, without the password. */
export function MailAccountSettingsView({ account }: AccountProps) {
  // Given to both the tabs and the panel, which need the same id to belong together. `useId` keeps
  // it different for each mounted view.
  const row = useId();
  // Also the key of the panel, so changing the tab mounts a new panel and no state of the previous
  // page carries over.
  const [shown, setShown] = useState(0);
  // The `!` relies on `PageTabs` reporting only positions in the titles it was given, here 0 to 2.
  const Page = PAGES[shown]![1];
  return (
    <>
      <PageTabs
        {...{ row }}
        label="Настройки аккаунта"
        titles={PAGES.map(([title]) => title)}
        value={shown}
        onChange={setShown}
      />
      <TabPanel as={PanelBody} key={shown} {...{ row }} index={shown}>
        <Page account={account} />
      </TabPanel>
    </>
  );
}

/** Values that the account does not have are shown as an empty box. */
const textRows = (rows: readonly (readonly [string, string | undefined])[]) =>
  rows.map(([label, text]) => [label, text ?? <TickBox />] as const);

/**
 * The protocol `pop` is shown as POP3, and any other value as IMAP. In rows that go through
 * `textRows`, only a missing value becomes an empty box; an empty string stays an empty text.
 */
function Connection({ account: { mailAccountConnectionParams: params } }: AccountProps) {
  const { name, mail, incoming, outgoing } = params;
  return (
    <>
      <PanelSection title="Личные данные">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={textRows([
            ['Ваше имя', name],
            ['E-mail', mail],
          ])}
        />
      </PanelSection>
      <PanelSection title="Сервер входящей почты">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={textRows([
            ['Протокол', incoming.protocol === 'pop' ? 'POP3' : 'IMAP'],
            ['Сервер', incoming.server],
            ['Порт', incoming.port],
            ['Шифрование', incoming.encryption],
          ])}
        />
      </PanelSection>
      <PanelSection title="Сервер исходящей почты">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={[
            ['Протокол', 'SMTP'],
            ['Сервер', outgoing.server],
            ['Порт', outgoing.port],
            ['Шифрование', outgoing.encryption],
          ]}
        />
      </PanelSection>
    </>
  );
}

/**
 * The two flags for received mail become one choice. The decrypted form wins if both are set, and
 * if neither is set, no option is marked. For storage there is always a choice: without
 * `eraseMailFromServer` it is `keep`.
 */
function Security({ account: { mailAccountSafetyParams: safety } }: AccountProps) {
  // While the provider is missing, the certificate line is replaced by the text for no
  // certificate, even if the account has one.
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // May be absent. A certificate without a category is treated the same way, as not chosen.
  const { certificate } = safety;
  return (
    <>
      <PanelSection title="Безопасность электронной почты">
        <SwitchLine
          disabled
          label={'Шифровать содержимое и\u00a0вложения исходящих сообщений'}
          checked={safety.encryptOutgoingLetters}
        />
        <SwitchLine
          disabled
          label={'Добавлять электронную подпись к\u00a0исходящим сообщениям'}
          checked={safety.addElectronicSign}
        />
      </PanelSection>
      <PanelSection title="Сертификат подписи">
        {certificate?.category && !isProviderMissing ? (
          <CertificateLine certificate={certificate} />
        ) : (
          'Сертификат не выбран'
        )}
        <SwitchLine
          disabled
          label={'Отображать информацию об\u00a0электронной подписи в\u00a0исходящих письмах'}
          checked={safety.addSignInfoToLetters}
        />
      </PanelSection>
      <PanelSection title="Получение электронной почты">
        <RadioLines
          disabled
          label="Получение электронной почты"
          value={safety.inDecryptedForm ? 'decrypted' : safety.inEncryptedForm ? 'encrypted' : undefined}
          choices={{
            decrypted: 'Хранить входящие сообщения в\u00a0расшифрованном виде',
            encrypted: 'Хранить входящие сообщения в\u00a0зашифрованном виде',
          }}
        />
      </PanelSection>
      <PanelSection title="Хранение почты">
        <RadioLines
          disabled
          label="Хранение почты"
          value={safety.eraseMailFromServer ? 'erase' : 'keep'}
          choices={{
            erase: 'Удалять оригиналы почтовых сообщений с сервера',
            keep: 'Не удалять оригиналы почтовых сообщений с сервера',
          }}
        />
      </PanelSection>
    </>
  );
}

/**
 * The keys are section titles, shown in this order. Each line pairs a field of
 * `mailAccountCommonParams` with its label. `as const` keeps the field names as literal types,
 * which `Unlisted` needs for its check and `Handling` needs to look up the values.
 */
const HABITS = {
  'Обработка сообщений': [
    ['lettersGrouping', 'Группировать письма в\u00a0цепочки'],
    ['imagesDisplay', 'Отображать изображения в\u00a0письмах'],
    ['markAsRead', 'Отмечать как прочтенное при\u00a0просмотре в области чтения'],
  ],
  'Запрос уведомлений': [
    ['noticeDelivery', 'Запрашивать уведомления о\u00a0доставке для всех исходящих сообщений'],
    ['noticeRead', 'Запрашивать уведомления о\u00a0прочтении для всех исходящих сообщений'],
    ['hideReports', 'Скрывать уведомления'],
  ],
} as const;

/** If this does not compile, add the new switch to `HABITS`, or here if the view does not show it. */
export type Unlisted = AssertEmpty<
  Exclude<HandlingSwitch, (typeof HABITS)[keyof typeof HABITS][number][0] | 'newLetterNotification'>
>;

/**
 * An account may have no common parameters at all. The empty object then leaves each switch
 * without a value and no radio option marked, where reading a field of undefined would throw.
 */
function Handling({ account: { mailAccountCommonParams: habits = {} } }: AccountProps) {
  return (
    <>
      {Object.entries(HABITS).map(([title, lines]) => (
        <PanelSection key={title} title={title}>
          {lines.map(([name, label]) => (
            <SwitchLine key={name} disabled label={label} checked={habits[name]} />
          ))}
        </PanelSection>
      ))}
      <PanelSection title={'Отправка уведомлений о\u00a0прочтении'}>
        <RadioLines
          disabled
          label={'Отправка уведомлений о\u00a0прочтении'}
          value={habits.sendNoticeRead}
          choices={{
            always: 'Всегда отправлять уведомления о\u00a0прочтении для любого полученного сообщения',
            never: 'Никогда не отправлять уведомления о\u00a0прочтении',
            request: 'Каждый раз спрашивать, следует\u00a0ли отправить уведомления о\u00a0прочтении',
          }}
        />
      </PanelSection>
    </>
  );
}
