/*
 * Shows a panel in which a mail rule is made or changed, and stores the result in the rule list of
 * the account. `RuleEditor` looks the rule up by id and mounts an `Editor`, which copies it into
 * form state and works on that copy. Fields report through `change`, `act` or `replace`, which
 * update the form, can mark a field so that its error appears, and tell the panel about the edit.
 * Errors are derived from the form at rendering, and `submit` derives them once more before it
 * builds the rule and saves it. After submitting, the panel is left only if the rule was stored.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { styled } from '@mui/material/styles';
import { type ReactNode, useRef, useState } from 'react';
import { saveRules } from '../../../store/mail/accounts/saveLists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailProcessingRule, RuleAction } from '../../../types/mailRules';
import { CutText } from '../../common/CutText';
import { FieldError } from '../../common/FieldError';
import { FileName } from '../../common/FileName';
import { InfoHint } from '../../common/InfoHint';
import { InputField } from '../../common/InputField';
import { LinkButton } from '../../common/LinkButton';
import { RadioLines } from '../../common/RadioLines';
import { SettingWrapper } from '../../common/SettingWrapper';
import { showFirstFault } from '../../common/showFirstFault';
import { TickLine } from '../../common/TickLine';
import { useLast } from '../../common/useLast';
import { useRecentContacts } from '../../composer/useRecentContacts';
import { MoveToFolderPanel } from '../../mail/folders/MoveToFolderPanel';
import { useTabRoute } from '../../shell/tabPlace';
import { CustomSelectSign } from '../CustomSelectSign';
import { EditorForm } from '../EditorForm';
import { type EditorExits, EditorPanel } from '../EditorPanel';
import { RuleRecipientsField } from '../RuleRecipientsField';
import { useAccount } from '../useAccount';
import { useFolderDialog } from '../useFolderDialog';
import { useMissingFolders } from '../useMissingFolders';
import { useShownErrors } from '../useShownErrors';
import { ConditionFields } from './ConditionFields';
import { MatchCount } from './MatchCount';
import {
  conditionError,
  conditionsOf,
  type FormCondition,
  formOf,
  newCondition,
  ruleErrors,
  type RuleForm,
  ruleOf,
} from './ruleForm';
import { findFolder } from './ruleInWords';

/**
 * `ruleErrors` checks that the name and the answer are not blank, but not how long they are, so
 * both lengths depend on the inputs.
 */
const LONGEST_NAME = 250;
const LONGEST_ANSWER = 256;
/**
 * Limits the recipients of a forwarded letter. `contactsError` looks only for an empty list and
 * invalid addresses, so the count has to be kept by the field.
 */
const MOST_ADDRESSES = 3;

/**
 * The selector relies on the class that `Line` sets. Without that class, the rows with ticks would
 * be indented like the fields below them.
 */
const Actions = styled('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'flex-start',
  // What an action needs belongs to its tick.
  '& > div:not(.line), & > .MuiFormControl-root': {
    alignSelf: 'stretch',
    width: 'auto',
    margin: '4px 0 8px 23px',
  },
});

interface RuleEditorProps {
  readonly accountId: number;
  /** The id of a rule, "new" for another one, or nothing while the panel is closed. */
  readonly edited: string | undefined;
  readonly close: () => void;
}

/** Edits a rule for incoming letters, or makes one. */
export function RuleEditor({ accountId, edited, close }: RuleEditorProps) {
  const { account } = useAccount(accountId);
  const shown = useLast(edited);
  // "new" matches no stored id, so the rule is undefined and the panel gets the title for
  // creating. The id is also the `key` of `Editor`, so another id mounts a fresh form instead of
  // reusing what was typed for the previous rule.
  const rule = account.mailProcessingRules?.find(({ id }) => id === shown);
  return (
    <EditorPanel
      isOpen={edited !== undefined}
      close={close}
      title={rule ? 'Редактировать правило' : 'Создать правило'}
    >
      {(exits) => <Editor key={shown} accountId={accountId} rule={rule} {...exits} />}
    </EditorPanel>
  );
}

/**
 * `leave` and `onEdited` come from the panel, which hands them to its child function. An undefined
 * rule means that a new one is made.
 */
interface EditorProps extends EditorExits {
  readonly accountId: number;
  readonly rule: MailProcessingRule | undefined;
}

function Editor({ accountId, rule: given, leave, onEdited }: EditorProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account } = useAccount(accountId);
  const { mailProcessingRules: rules = [], mailAccountSignParams: signatures = [] } = account;
  const folders = useAppSelector(({ messages }) => messages.folders);
  const accounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts);
  const recent = useRecentContacts(accountId);
  const chooseFolder = useFolderDialog();
  const element = useRef<HTMLFormElement>(null);
  /** As it was when the panel opened. */
  const [rule] = useState(given);
  // Filled once, at mounting. Later changes of the stored list do not reach the form, so they
  // cannot overwrite what the user is typing.
  const [form, setForm] = useState(() => formOf(rule, rules));
  const [isChoosing, setIsChoosing] = useState(false);
  const { name, isAtLeastOne, conditions, action } = form;
  // `missing` serves the errors at rendering. `look` is awaited where a decision depends on the
  // answer: before saving and after the folder dialog.
  const { missing, look } = useMissingFolders([action.saveAttachmentsPath]);
  // Searches the folders of all accounts in the state, because a rule may move letters to another
  // account. If the stored id matches no folder, this is undefined, the button asks for a folder
  // again, and `ruleErrors` reports `moveTo` while that action is ticked.
  const target = findFolder({ folders, accounts }, action.moveToFolderId);
  const known = { hasTarget: target !== undefined, missing };
  // Contains every current error, also of fields that the user has not reached yet. The form
  // displays those in `shown`, and `touch` names the fields to be included there. Conditions take
  // part under their `key`.
  const errors = ruleErrors(form, known);
  const { shown, touch } = useShownErrors(errors);

  // Merges into the latest form state. Without `field` the value changes but no further error is
  // revealed. The panel is told about the edit in both cases.
  const change = (changes: Partial<RuleForm>, field?: string): void => {
    setForm((before) => ({ ...before, ...changes }));
    if (field) touch(field);
    onEdited();
  };
  // Builds the whole action from the one of this render. Two calls in the same handler would
  // therefore lose the changes of the first, so changes that belong together have to go into one
  // call, as the tick for attachments does with its path.
  const act = (changes: Partial<RuleAction>, field?: string): void =>
    change({ action: { ...action, ...changes } }, field);
  // Finds the condition by `key`, because conditions have no id and their index shifts when one is
  // removed. `onType` passes no field, so a half-typed size such as "0," is not marked as a wrong
  // format before the condition is touched.
  const replace = (condition: FormCondition, field?: string): void =>
    change({ conditions: conditions.map((one) => (one.key === condition.key ? condition : one)) }, field);

  async function submit(): Promise<void> {
    // Asks for the missing folders again, because one may have disappeared since the last
    // rendering.
    const faults = ruleErrors(form, { ...known, missing: await look() });
    // Counts the keys instead of testing the texts. Invalid addresses have an empty text as their
    // error, which is falsy but must still prevent saving.
    if (Object.keys(faults).length > 0) {
      touch(...Object.keys(faults));
      showFirstFault(element.current);
      return;
    }
    // Built once, before dispatching, because `ruleOf` generates an id for a new rule. The same id
    // has to be used for the entry and for the filter below.
    const saved = ruleOf(form, rule, rules);
    // Filtering by id replaces the stored version instead of adding a second one. The saved rule
    // goes to the front: if C is edited in [A, B, C], the list becomes [C, A, B].
    const isStored = await dispatch(
      saveRules(route, accountId, (list) => [saved, ...list.filter(({ id }) => id !== saved.id)]),
    );
    // What was typed stays when it cannot be kept.
    if (isStored) leave();
  }

  async function chooseAttachmentsFolder(): Promise<void> {
    // Without a chosen path the present one stays, unless that folder turns out to be missing.
    // Then the path is cleared, and the button says that no folder is given.
    const saveAttachmentsPath = await chooseFolder();
    if (saveAttachmentsPath) act({ saveAttachmentsPath });
    else if ((await look()).has(action.saveAttachmentsPath)) act({ saveAttachmentsPath: '' });
  }

  // Flips one boolean of the action. `isShownAtOnce` also touches the field, so ticking `moveTo`
  // without a folder shows the error immediately. For the automatic answer and forwarding, the
  // error waits until their fields are edited or the form is submitted.
  const tick = (field: keyof typeof TICKS, isShownAtOnce = false) => (
    <TickLine
      label={TICKS[field]}
      checked={action[field]}
      onChange={() => act({ [field]: !action[field] }, isShownAtOnce ? field : undefined)}
    />
  );

  // The choice between all conditions and at least one appears from two conditions on, and
  // `ruleOf` ignores it for a single one. A sole condition gets no `remove`, so the user cannot
  // empty the list. Another condition can be added once the present ones have no errors, whether
  // these are displayed or not. The folder panel changes its `key` on opening and closing, so each
  // opening starts with fresh state.
  return (
    <EditorForm
      ref={element}
      acceptTitle={rule ? 'Сохранить' : 'Создать'}
      cancelTitle="Отменить"
      cancel={leave}
      submit={submit}
    >
      <SettingWrapper title="1. Название правила">
        <InputField
          label="Название"
          value={name}
          error={shown.name}
          maxLength={LONGEST_NAME}
          onChange={(text) => change({ name: text }, 'name')}
        />
      </SettingWrapper>

      <SettingWrapper title={conditions.length > 1 ? '2. Если выполнены' : '2. Если выполнены условия'}>
        {conditions.length > 1 && (
          <RadioLines
            label="Если выполнены"
            value={isAtLeastOne ? 'one' : 'all'}
            choices={{ all: 'Все условия', one: 'Хотя бы одно условие' }}
            onChange={(choice) => change({ isAtLeastOne: choice === 'one' })}
          />
        )}
        {conditions.map((condition) => (
          <ConditionFields
            key={condition.key}
            condition={condition}
            error={shown[condition.key]}
            recent={recent}
            onChange={(next) => replace(next, next.key)}
            onType={replace}
            remove={
              conditions.length > 1
                ? () => change({ conditions: conditions.filter(({ key }) => key !== condition.key) })
                : undefined
            }
          />
        ))}
        <LinkButton
          disabled={conditions.some((condition) => conditionError(condition) !== undefined)}
          sx={{ alignSelf: 'flex-start' }}
          onClick={() => change({ conditions: [...conditions, newCondition()] })}
        >
          Добавить условие
        </LinkButton>
      </SettingWrapper>

      <SettingWrapper title="3. Выполнить действие">
        <Actions>
          <Line error={shown.moveTo}>
            {tick('moveTo', true)}
            <LinkButton disabled={!action.moveTo} onClick={() => setIsChoosing(true)}>
              <CutText>{target?.name ?? 'Выбрать папку'}</CutText>
            </LinkButton>
          </Line>
          {tick('markAsRead')}
          {tick('autoReply')}
          {action.autoReply && (
            <div>
              <InputField
                label="Текст ответа"
                placeholder="Ответить следующим текстом..."
                value={action.autoReplyMessage}
                error={shown.autoReply}
                minRows={4}
                maxLength={LONGEST_ANSWER}
                onChange={(autoReplyMessage) => act({ autoReplyMessage }, 'autoReply')}
              />
              <CustomSelectSign
                signatures={signatures}
                value={action.autoReplySignId}
                onChange={(autoReplySignId) => act({ autoReplySignId })}
              />
            </div>
          )}
          {tick('autoForward')}
          {action.autoForward && (
            <RuleRecipientsField
              label="Кому переслать"
              value={action.autoForwardRecipients}
              error={shown.autoForward}
              recent={recent}
              limit={MOST_ADDRESSES}
              onChange={(autoForwardRecipients) => act({ autoForwardRecipients }, 'autoForward')}
            />
          )}
          <Line error={shown.saveAttachments}>
            <TickLine
              label={TICKS.saveAttachments}
              checked={action.saveAttachments}
              onChange={() =>
                act({ saveAttachments: !action.saveAttachments, saveAttachmentsPath: '' }, 'saveAttachments')
              }
            />
            <LinkButton disabled={!action.saveAttachments} onClick={() => void chooseAttachmentsFolder()}>
              <CutText>
                {action.saveAttachmentsPath ? (
                  <FileName name={action.saveAttachmentsPath} />
                ) : (
                  'Папка не указана'
                )}
              </CutText>
            </LinkButton>
          </Line>
          <Line>
            {tick('finishProcessing')}
            <InfoHint text="Все правила, которые находятся ниже, будут игнорироваться. Правила, расположенные выше, выполняются по умолчанию." />
          </Line>
          <Line>
            {tick('applyToExisting')}
            {action.applyToExisting && (
              <MatchCount
                accountId={accountId}
                rule={{ ...ruleOf(form, rule, rules), ...conditionsOf(form) }}
              />
            )}
          </Line>
        </Actions>
        {shown.action && (
          <FormHelperText error role="alert">
            <FieldError text={shown.action} />
          </FormHelperText>
        )}
      </SettingWrapper>

      <MoveToFolderPanel
        key={String(isChoosing)}
        isOpen={isChoosing}
        close={() => setIsChoosing(false)}
        chosenFolderId={action.moveToFolderId}
        choose={({ targetFolderId }) => act({ moveToFolderId: targetFolderId })}
      />
    </EditorForm>
  );
}

/**
 * The keys are also the names of boolean fields in the action, since `tick` uses one key for both
 * objects. Standing below the components is fine, because they read it only when they render,
 * after the module has been evaluated.
 */
const TICKS = {
  moveTo: 'Поместить в...',
  markAsRead: 'Пометить как прочитанное',
  autoReply: 'Автоматический ответ',
  autoForward: 'Переслать письмо',
  saveAttachments: 'Сохранить вложения из письма в',
  finishProcessing: 'Прекратить выполнение дальнейших правил',
  applyToExisting: 'Применить к существующим письмам',
} as const;

/** An action with what belongs to it, and what is missing there. */
const Line = ({ error, children }: { readonly error?: string; readonly children: ReactNode }) => (
  <>
    <div className="line" style={{ display: 'flex', alignItems: 'center', gap: 16, maxWidth: '100%' }}>
      {children}
    </div>
    {error && (
      <FormHelperText error role="alert">
        <FieldError text={error} />
      </FormHelperText>
    )}
  </>
);
