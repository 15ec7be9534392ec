/*
 * Edits one mailing in a form that works on its own copy, either of a stored mailing or of a fresh
 * one. Each change updates the copy, from which the errors and the unsaved state are worked out
 * again on rendering. On acceptance, `check` looks for the folders anew and returns the finished
 * mailing, or undefined if there are faults; `save` then merges it into the account's list and
 * leaves if that succeeds.
 */
import { useEffect, useState } from 'react';
import { haveSameJson } from '../../../shared/haveSameJson';
import { saveMailings } from '../../../store/mail/accounts/saveLists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailingSettings } from '../../../types/mailRules';
import { InfoHint } from '../../common/fields/InfoHint';
import { InputField } from '../../common/fields/InputField';
import { RadioLines } from '../../common/fields/RadioLines';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { TickLine } from '../../common/fields/TickLine';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { useTabRoute } from '../../shell/tabPlace';
import { EditorForm } from '../EditorForm';
import { type EditorExits, EditorPanel } from '../EditorPanel';
import { useAccount } from '../useAccount';
import { useFolderDialog } from '../useFolderDialog';
import { useMissingFolders } from '../useMissingFolders';
import { useShownErrors } from '../useShownErrors';
import { FolderField } from './FolderField';
import { mailingErrors, mailingOf, type MoveFolder, moveFoldersOf, newMailing } from './mailingForm';
import { MailingLetter } from './MailingLetter';
import { ScannedFolders } from './ScannedFolders';

const LONGEST_NAME = 250;

interface FileMailingEditorProps {
  readonly accountId: number;
  /** Id of a mailing, or "new" to create one. Undefined while the panel is closed. */
  readonly edited: string | undefined;
  readonly close: () => void;
}

/** Panel for editing or creating an automatic mailing of files. */
export function FileMailingEditor({ accountId, edited, close }: FileMailingEditorProps) {
  const { account } = useAccount(accountId);
  const shown = useLastDefined(edited);
  // Finds nothing for "new", and the editor takes a missing mailing as a request to create one.
  const mailing = account.mailAccountMailings?.find(({ id }) => id === shown);
  return (
    <EditorPanel isOpen={edited !== undefined} close={close} title="Добавить рассылку">
      {(exits) => <Editor accountId={accountId} mailing={mailing} {...exits} />}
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
  const { mailAccountMailings: mailings = [] } = account;
  const platform = useAppSelector(({ user }) => user.aboutInfo.systemInfo.platform);
  const chooseFolder = useFolderDialog();
  // Fixed when the editor is first rendered, so later changes to the account do not turn a new
  // mailing into an existing one halfway.
  const [isNew] = useState(mailing === undefined);
  /** The mailing as it was when the panel opened. */
  const [begun] = useState(() => mailing ?? newMailing(mailings));
  const [form, setForm] = useState(begun);
  // Compared by content, so a name that is changed and then typed back no longer counts as an
  // edit.
  const isEdited = !haveSameJson(form, begun);
  // Reports to the panel after rendering, and again only when the result or the callback changes.
  useEffect(() => onEdited(isEdited), [isEdited, onEdited]);
  const { foldersPaths } = form;
  // Fields for target folders that the current settings use. Fields outside this list are neither
  // looked up nor shown.
  const moveFolders = moveFoldersOf(form);
  const { missing, look } = useMissingFolders([
    ...foldersPaths.map(({ value }) => value),
    ...moveFolders.map((field) => form[field]),
  ]);
  const { shown, touch } = useShownErrors(mailingErrors(form, missing, platform));

  // Passing `field` also marks it as touched, so that its error can appear. Radio buttons and
  // ticks leave it out.
  const change = (changes: Partial<MailingSettings>, field?: string): void => {
    // Builds on the latest state, not on `form`, because `chooseMoveFolder` calls this after
    // waiting for a dialog, when `form` from its rendering may be outdated.
    setForm((before) => ({ ...before, ...changes }));
    if (field) touch(field);
  };

  async function check(): Promise<MailingSettings | undefined> {
    // Uses the awaited result of `look` instead of `missing`, which still holds the value from
    // this rendering and may not cover a path typed just before.
    const faults = Object.keys(mailingErrors(form, await look(), platform));
    // Touches each faulty field, including those that the user has never visited, so that it is
    // visible why saving stopped.
    touch(...faults);
    return faults.length > 0 ? undefined : mailingOf(form, begun, mailings);
  }

  // Works on the list handed over at the time of saving. A known id is replaced in its position
  // and keeps the `enable` of the list: if the mailing was switched off there while the panel was
  // open, saving a new subject does not switch it on again. An unknown id is appended with the
  // `enable` chosen in the form.
  async function save(saved: MailingSettings): Promise<void> {
    const isStored = await dispatch(
      saveMailings(route, accountId, (list) =>
        list.some(({ id }) => id === saved.id)
          ? list.map((one) => (one.id === saved.id ? { ...saved, enable: one.enable } : one))
          : [...list, saved],
      ),
    );
    // If saving fails, the panel stays open, so that the input is not lost.
    if (isStored) leave();
  }

  async function chooseMoveFolder(field: MoveFolder): Promise<void> {
    const path = await chooseFolder();
    // Without a path from the dialog, the field keeps its value.
    if (path) change({ [field]: path }, field);
  }

  // Hiding the field does not clear its value in the form. After switching from moving to deleting
  // and back, the earlier path is there again.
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

  // The folders of other mailings are passed on without those of the mailing being edited, so that
  // it is not compared with itself.
  return (
    <EditorForm acceptTitle="Сохранить" cancelTitle="Отмена" cancel={askAndLeave} check={check} save={save}>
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

      <ScannedFolders
        folders={foldersPaths}
        others={mailings.filter(({ id }) => id !== form.id).flatMap((one) => one.foldersPaths)}
        errors={shown}
        change={(next, field) => {
          // `next` is a function of the folder list, applied to the latest state, so that several
          // updates in a row build on each other instead of overwriting one another.
          setForm((before) => ({ ...before, foldersPaths: next(before.foldersPaths) }));
          if (field) touch(field);
        }}
      />

      <MailingLetter accountId={accountId} form={form} error={shown.recipients} change={change} />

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
