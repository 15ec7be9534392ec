import FormHelperText from '@mui/material/FormHelperText';
import { X } from 'lucide-react';
import { useRef, useState } from 'react';
import { timestampOf } from '../../../shared/timestampOf';
import { saveMailings } from '../../../store/mail/accounts/saveLists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { tellFailure } from '../../../store/user/tellFailure';
import type { MailingSettings } from '../../../types/mailRules';
import { AppIconButton } from '../../common/AppIconButton';
import { FieldError } from '../../common/FieldError';
import { InfoHint } from '../../common/InfoHint';
import { InputField } from '../../common/InputField';
import { LinkButton } from '../../common/LinkButton';
import { RadioLines } from '../../common/RadioLines';
import { SettingWrapper } from '../../common/SettingWrapper';
import { showFirstFault } from '../../common/showFirstFault';
import { TickLine } from '../../common/TickLine';
import { useLast } from '../../common/useLast';
import { useRecentContacts } from '../../composer/useRecentContacts';
import { useTabRoute } from '../../shell/tabPlace';
import { CustomSelectSign } from '../CustomSelectSign';
import { EditorForm } from '../EditorForm';
import { type EditorExits, EditorPanel } from '../EditorPanel';
import { RuleRecipientsField } from '../RuleRecipientsField';
import { useAccount } from '../useAccount';
import { useFolderDialog } from '../useFolderDialog';
import { useMissingFolders } from '../useMissingFolders';
import { useShownErrors } from '../useShownErrors';
import { FolderField } from './FolderField';
import {
  isSameFolder,
  mailingErrors,
  mailingOf,
  type MoveFolder,
  moveFoldersOf,
  newMailing,
} from './mailingForm';

const LONGEST_NAME = 250;
const LONGEST_TEXT = 256;

interface FileMailingEditorProps {
  readonly accountId: number;
  /** The id of a mailing, "new" for another one, or nothing while the panel is closed. */
  readonly edited: string | undefined;
  readonly close: () => void;
}

/** Edits a mailing of files, or makes one. */
export function FileMailingEditor({ accountId, edited, close }: FileMailingEditorProps) {
  const { account } = useAccount(accountId);
  const shown = useLast(edited);
  const mailing = account.mailAccountMailings?.find(({ id }) => id === shown);
  return (
    <EditorPanel isOpen={edited !== undefined} close={close} title="Добавить рассылку">
      {(exits) => <Editor key={shown} accountId={accountId} mailing={mailing} {...exits} />}
    </EditorPanel>
  );
}

interface EditorProps extends EditorExits {
  readonly accountId: number;
  readonly mailing: MailingSettings | undefined;
}

function Editor({ accountId, mailing, leave, askAndLeave, onEdited }: EditorProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account } = useAccount(accountId);
  const { mailAccountMailings: mailings = [], mailAccountSignParams: signatures = [] } = account;
  const platform = useAppSelector(({ user }) => user.aboutInfo.systemInfo.platform);
  const recent = useRecentContacts(accountId);
  const chooseFolder = useFolderDialog();
  const element = useRef<HTMLFormElement>(null);
  const [isNew] = useState(mailing === undefined);
  /** As it was when the panel opened. */
  const [begun] = useState(() => mailing ?? newMailing(mailings));
  const [form, setForm] = useState(begun);
  const { foldersPaths } = form;
  const moveFolders = moveFoldersOf(form);
  const { missing, look } = useMissingFolders([
    ...foldersPaths.map(({ value }) => value),
    ...moveFolders.map((field) => form[field]),
  ]);
  const { shown, touch } = useShownErrors(mailingErrors(form, missing, platform));

  const change = (changes: Partial<MailingSettings>, field?: string): void => {
    setForm((before) => ({ ...before, ...changes }));
    if (field) touch(field);
    onEdited();
  };
  const setPath = (place: number, value: string): void =>
    change({ foldersPaths: foldersPaths.with(place, { value }) }, `foldersPaths.${place}`);

  async function submit(): Promise<void> {
    const faults = Object.keys(mailingErrors(form, await look(), platform));
    if (faults.length > 0) {
      touch(...faults);
      showFirstFault(element.current);
      return;
    }
    const saved = mailingOf(form, begun, mailings);
    const isStored = await dispatch(
      saveMailings(route, accountId, (list) =>
        list.some(({ id }) => id === saved.id)
          ? list.map((one) => (one.id === saved.id ? { ...saved, enable: one.enable } : one))
          : [...list, saved],
      ),
    );
    // What was typed stays when it cannot be kept.
    if (isStored) leave();
  }

  /** Gives a folder that no mailing of the account scans yet. */
  async function chooseScanned(place?: number): Promise<string | undefined> {
    const path = await chooseFolder();
    if (!path) return undefined;
    const others = mailings.filter(({ id }) => id !== form.id).flatMap((one) => one.foldersPaths);
    const taken = [...foldersPaths.filter((_, index) => index !== place), ...others];
    if (!taken.some(({ value }) => isSameFolder(value, path, platform))) return path;
    const title = 'Указанная папка уже добавлена в другую рассылку';
    const notice = { title, text: 'foldersPaths', service: '', operation: 'Рассылка файлов' };
    dispatch(tellFailure('global', [{ ...notice, timestamp: timestampOf() }]));
    return undefined;
  }

  async function replaceFolder(place: number): Promise<void> {
    const path = await chooseScanned(place);
    if (path) setPath(place, path);
  }

  async function addFolder(): Promise<void> {
    const path = await chooseScanned();
    if (path) change({ foldersPaths: [...foldersPaths, { value: path }] });
  }

  async function chooseMoveFolder(field: MoveFolder): Promise<void> {
    const path = await chooseFolder();
    if (path) change({ [field]: path }, field);
  }

  const moveFolder = (field: MoveFolder, label: string) =>
    moveFolders.includes(field) && (
      <FolderField
        label={label}
        value={form[field]}
        error={shown[field]}
        onChange={(path) => change({ [field]: path }, field)}
        choose={() => void chooseMoveFolder(field)}
      />
    );

  return (
    <EditorForm
      ref={element}
      acceptTitle="Сохранить"
      cancelTitle="Отмена"
      cancel={askAndLeave}
      submit={submit}
    >
      <SettingWrapper title="1. Название рассылки">
        <InputField
          label="Название"
          autoFocus
          value={form.name}
          error={shown.name}
          maxLength={LONGEST_NAME}
          onChange={(name) => change({ name }, 'name')}
        />
      </SettingWrapper>

      <SettingWrapper
        title="2. Папки для сканирования"
        hint="В рассылку попадут файлы только из корневой папки"
      >
        {foldersPaths.map(({ value }, place) => (
          <div key={place} style={{ display: 'flex', gap: 8 }}>
            <FolderField
              label="Папка"
              value={value}
              error={shown[`foldersPaths.${place}`]}
              onChange={(path) => setPath(place, path)}
              choose={() => void replaceFolder(place)}
            />
            <div style={{ paddingTop: 23 }}>
              <AppIconButton
                title="Удалить"
                icon={<X />}
                clickAction={() => change({ foldersPaths: foldersPaths.toSpliced(place, 1) })}
              />
            </div>
          </div>
        ))}
        <LinkButton sx={{ alignSelf: 'flex-start' }} onClick={() => void addFolder()}>
          Добавить папку
        </LinkButton>
        {shown.foldersPaths && (
          <FormHelperText error role="alert">
            <FieldError text={shown.foldersPaths} />
          </FormHelperText>
        )}
      </SettingWrapper>

      <SettingWrapper
        title="3. Сопроводительное Письмо"
        hint={
          'В теме и тексте письма можно использовать константы:\n[filename] - имя файла,\n[date] - дата отправки письма,\n[datetime] дата и время отправки письма.'
        }
      >
        <RuleRecipientsField
          label="Кому:"
          value={form.recipients}
          error={shown.recipients}
          recent={recent}
          onChange={(recipients) => change({ recipients }, 'recipients')}
        />
        <InputField
          label="Тема:"
          value={form.subject}
          maxLength={LONGEST_NAME}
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

      <SettingWrapper title="4. Дополнительно">
        <div>
          Файлы, отправленные получателям:
          <RadioLines
            label="Файлы, отправленные получателям"
            value={form.sentFileActions}
            choices={{ delete: 'Удалить', move: 'Переместить в папку...' }}
            onChange={(sentFileActions) => change({ sentFileActions })}
          />
          {moveFolder('folderPathForProcessed', 'Папка отправленных файлов')}
        </div>
        <div>
          Файлы, которые не удалось отправить:
          <RadioLines
            label="Файлы, которые не удалось отправить"
            value={form.errorFileActions}
            choices={{
              delete: 'Удалить',
              leave: 'Оставить в исходной папке',
              move: 'Переместить в папку...',
            }}
            onChange={(errorFileActions) => change({ errorFileActions })}
          />
          {moveFolder('folderPathForErrors', 'Папка неотправленных файлов')}
        </div>
        {isNew && (
          <div style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
            <TickLine
              label="Запустить рассылку активной"
              checked={form.enable}
              onChange={() => change({ enable: !form.enable })}
            />
            <InfoHint
              about
              text={
                'Сканирование папок запустится после сохранения рассылки при\u00a0следующем обмене с\u00a0почтовым сервером.'
              }
            />
          </div>
        )}
      </SettingWrapper>
    </EditorForm>
  );
}
