/*
 * Creates or edits one mail rule in a side panel. MailRuleEditor finds the rule and opens the
 * panel, and Editor holds a working copy, `form`, that stays apart from the store until it is
 * saved. Each input passes through `change`, errors are derived again from the form on each
 * render, and useShownErrors decides which of them are visible yet. Saving has two steps: `check`
 * validates against a fresh look at the folders and returns the finished rule, then `save` stores
 * it and leaves the panel.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { useEffect, useState } from 'react';
import { haveSameJson } from '../../../shared/haveSameJson';
import { saveRules } from '../../../store/mail/accounts/saveLists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailProcessingRule, RuleAction } from '../../../types/mailRules';
import { FieldError } from '../../common/fields/FieldError';
import { InputField } from '../../common/fields/InputField';
import { LinkButton } from '../../common/actions/LinkButton';
import { RadioLines } from '../../common/fields/RadioLines';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { useRecentContacts } from '../../composer/useRecentContacts';
import { useTabRoute } from '../../shell/tabPlace';
import { EditorForm } from '../EditorForm';
import { type EditorExits, EditorPanel } from '../EditorPanel';
import { useAccount } from '../useAccount';
import { useMissingFolders } from '../useMissingFolders';
import { useShownErrors } from '../useShownErrors';
import { ConditionFields } from './ConditionFields';
import { RuleActions } from './RuleActions';
import {
  conditionError,
  type FormCondition,
  formOf,
  newCondition,
  ruleErrors,
  type RuleForm,
  ruleOf,
} from './ruleForm';
import { findFolder } from './ruleInWords';

const LONGEST_NAME = 250;

/** Fields whose errors are shown at once, because a folder may have been deleted since the rule was saved. */
const FOLDERS = ['saveAttachments', 'moveTo'];

interface MailRuleEditorProps {
  readonly accountId: number;
  /** Id of a rule, or "new" to create one. Undefined while the panel is closed. */
  readonly edited: string | undefined;
  readonly close: () => void;
  /** Called with the id of a rule before it is saved. */
  readonly onSave: (id: string) => void;
}

export function MailRuleEditor({ accountId, edited, close, onSave }: MailRuleEditorProps) {
  const { account } = useAccount(accountId);
  // The panel opens and closes by `edited` itself, but the rule is looked up by this value, so
  // that title and form can keep their rule when `edited` becomes undefined.
  const shown = useLastDefined(edited);
  // "new" is meant to match no id, so `rule` stays undefined and the panel offers to create one.
  const rule = account.mailProcessingRules?.find(({ id }) => id === shown);
  return (
    <EditorPanel
      isOpen={edited !== undefined}
      close={close}
      title={rule ? 'Редактировать правило' : 'Создать правило'}
    >
      {(exits) => <Editor accountId={accountId} rule={rule} onSave={onSave} {...exits} />}
    </EditorPanel>
  );
}

interface EditorProps extends EditorExits, Pick<MailRuleEditorProps, 'onSave'> {
  readonly accountId: number;
  /**
   * Undefined when a rule is being created.
   */
  readonly rule: MailProcessingRule | undefined;
}

function Editor({ accountId, rule: given, leave, onEdited, onSave }: EditorProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { account } = useAccount(accountId);
  const { mailProcessingRules: rules = [] } = account;
  const folders = useAppSelector(({ messages }) => messages.folders);
  const accounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts);
  const recent = useRecentContacts(accountId);
  /** The rule as it was when the panel opened. */
  const [rule] = useState(given);
  // Computed once, when the form is mounted. It has to stay the same during editing, because it is
  // what the form is compared with.
  const [begun] = useState(() => formOf(rule, rules));
  const [form, setForm] = useState(begun);
  // Compares contents, not objects: changing a name from "A" to "AB" and back to "A" makes the
  // form count as unedited again.
  const isEdited = !haveSameJson(form, begun);
  // Keeps the panel informed whether there is unsaved input.
  useEffect(() => onEdited(isEdited), [isEdited, onEdited]);
  const { name, isAtLeastOne, conditions, action } = form;
  // `missing` is the set known so far and serves each render. `look` checks again and resolves to
  // a fresh set, which `check` needs.
  const { missing, look } = useMissingFolders([action.saveAttachmentsPath]);
  // Undefined if no folder is chosen or if the chosen one no longer exists. Both cases reach
  // ruleErrors as `hasTarget: false`.
  const target = findFolder({ folders, accounts }, action.moveToFolderId);
  const known = { hasTarget: target !== undefined, missing };
  const errors = ruleErrors(form, known);
  // A new rule starts without visible errors, so the user is not greeted with complaints about
  // empty fields.
  const { shown, touch } = useShownErrors(errors, rule ? FOLDERS : []);

  /** Takes a function instead of new values, because the form may change while a dialog is open. */
  const change = (next: (before: RuleForm) => Partial<RuleForm>, field?: string): void => {
    // The merge is shallow: top-level values that `next` does not return are kept, but a returned
    // `action` or `conditions` replaces the old one completely.
    setForm((before) => ({ ...before, ...next(before) }));
    // Without a field name the value changes silently, and its error stays hidden until something
    // else touches that field.
    if (field) touch(field);
  };
  // Spreads the previous action first, because `change` would otherwise replace it whole, and
  // act({ markAsRead: true }) would lose the other options.
  const act = (changes: Partial<RuleAction>, field?: string): void =>
    change((before) => ({ action: { ...before.action, ...changes } }), field);
  const changeConditions = (
    next: (list: readonly FormCondition[]) => readonly FormCondition[],
    field?: string,
  ): void => change((before) => ({ conditions: next(before.conditions) }), field);
  // Finds the condition by key and not by position, so it still hits the right one after another
  // condition was removed. ConditionFields calls it with a field for edited values and without one
  // for a new type.
  const replace = (condition: FormCondition, field?: string): void =>
    changeConditions((list) => list.map((one) => (one.key === condition.key ? condition : one)), field);

  // Returns the rule to store, or undefined if the form has errors.
  async function check(): Promise<MailProcessingRule | undefined> {
    // The folders are looked up again at this moment, because one may have been deleted while the
    // panel was open, and `known.missing` would not show it.
    const faults = Object.keys(ruleErrors(form, { ...known, missing: await look() }));
    // Makes all remaining errors visible, including those of fields that the user has not visited.
    touch(...faults);
    return faults.length > 0 ? undefined : ruleOf(form, rule, rules);
  }

  async function save(saved: MailProcessingRule): Promise<void> {
    // Comes before the request, because the rules tab reads the collected ids when it is hidden,
    // which can happen while saving is still under way.
    onSave(saved.id);
    // The saved rule is put first and its older version is filtered out. If B is changed in the
    // list A, B, C, the result is B, A, C. A new rule matches no id and simply goes on top.
    const isStored = await dispatch(
      saveRules(route, accountId, (list) => [saved, ...list.filter(({ id }) => id !== saved.id)]),
    );
    // If saving fails, the panel stays open, so that the input is not lost.
    if (isStored) leave();
  }

  // The last remaining condition gets no `remove`, so a rule keeps at least one. A further
  // condition can be added only when the present ones are valid. The button asks conditionError
  // directly instead of `shown`, so an empty condition blocks it even before its error is visible.
  // RuleActions receives the rule as it would be saved now, so that matches can be counted without
  // saving.
  return (
    <EditorForm
      acceptTitle={rule ? 'Сохранить' : 'Создать'}
      cancelTitle="Отменить"
      cancel={leave}
      check={check}
      save={save}
    >
      <SettingWrapper title="1. Название правила">
        <InputField
          label="Название"
          autoFocus={!rule}
          value={name}
          error={shown.name}
          maxLength={LONGEST_NAME}
          onChange={(text) => change(() => ({ name: text }), 'name')}
        />
      </SettingWrapper>

      <SettingWrapper title={conditions.length > 1 ? '2. Если выполнены' : '2. Если выполнены условия'}>
        {conditions.length > 1 && (
          <RadioLines
            label="Если выполнены"
            value={isAtLeastOne ? 'one' : 'all'}
            choices={{ all: 'Все условия', one: 'Хотя бы одно условие' }}
            onChange={(choice) => change(() => ({ isAtLeastOne: choice === 'one' }))}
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
                ? () => changeConditions((list) => list.filter(({ key }) => key !== condition.key))
                : undefined
            }
          />
        ))}
        <LinkButton
          disabled={conditions.some((condition) => conditionError(condition) !== undefined)}
          sx={{ alignSelf: 'flex-start' }}
          onClick={() => changeConditions((list) => [...list, newCondition()])}
        >
          Добавить условие
        </LinkButton>
      </SettingWrapper>

      <SettingWrapper title="3. Выполнить действие">
        <RuleActions
          accountId={accountId}
          rule={ruleOf(form, rule, rules)}
          action={action}
          target={target?.name}
          errors={shown}
          recent={recent}
          look={look}
          act={act}
        />
        {shown.action && (
          <FormHelperText error role="alert">
            <FieldError text={shown.action} />
          </FormHelperText>
        )}
      </SettingWrapper>
    </EditorForm>
  );
}
