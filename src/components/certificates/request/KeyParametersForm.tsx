/*
 * Draws the key page of the certificate request from a prepared KeyForm and reports each edit by
 * name to its parent, which owns the values. Rows of text and of ticks are drawn by two local
 * helpers, and blocks without content are left out. The only state here is whether the last typed
 * container name was refused, because such a name is not passed on to the parent.
 */
import FormHelperText from '@mui/material/FormHelperText';
import dayjs from 'dayjs';
import { type ReactNode, useState } from 'react';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { DateField } from '../../common/fields/DateField';
import { FieldFrame } from '../../common/fields/FieldFrame';
import { InputField } from '../../common/fields/InputField';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { TickLine } from '../../common/fields/TickLine';
import { identificationKinds, type KeyForm, type TextRow, type UsageRow } from './requestForm';
import { RequestGrid } from './RequestGrid';

/**
 * The keys are the values kept in the form, the texts are what the user sees.
 */
const ALGORITHMS = {
  'zode2012-256': 'ГОСТ Р 34.10-2012 256 бит',
  'zode2012-512': 'ГОСТ Р 34.10-2012 512 бит',
};
const PURPOSES = { Sign: 'Подпись', Encrypt: 'Шифрование', SignAndEncrypt: 'Подпись и шифрование' };

/** Choices whose labels are their values. */
const asChoices = (texts: readonly string[]) => Object.fromEntries(texts.map((text) => [text, text]));

/**
 * The star lets an empty name pass, so the user can clear the field. For example, `key-1.a` fits,
 * while `ключ` and `key_1` do not.
 */
const CONTAINER_NAME = /^[A-Za-z0-9\-.\\\s]*$/;

interface KeyParametersFormProps {
  /**
   * Everything to be shown, with locks already worked out, so this component does not need the
   * template.
   */
  readonly form: KeyForm;
  /** There is already a key container with this name. */
  readonly isContainerTaken: boolean;
  /**
   * The name is the key under which the parent stores the value: `export` for the exportable tick,
   * the key of a usage for its tick, otherwise the name of the field.
   */
  readonly onChange: (name: string, value: string | boolean) => void;
}

/** Form for the new key and the permitted uses of its certificate. */
export function KeyParametersForm({ form, isContainerTaken, onChange }: KeyParametersFormProps) {
  // Concerns the last edit and not the value in the form, which still holds the last name that
  // fitted.
  const [isRefused, setIsRefused] = useState(false);
  // Binds a name first, so the result can be handed to a field that reports only its value.
  const change = (name: string) => (value: string) => onChange(name, value);
  // One row of text. The privateKeyUsagePeriod row gets a date field, which works with
  // milliseconds while the form holds text: the text is parsed for display and the chosen time is
  // written back as YYYY-MM-DDTHH:mm. Text without an offset is read as local time and dayjs also
  // formats local time, so the hour does not shift. An unfinished date arrives as NaN and is
  // stored as an empty string.
  const text = ({ name, label, value, isLocked }: TextRow) =>
    name === 'privateKeyUsagePeriod' ? (
      <FieldFrame key={name} label={label} disabled={isLocked}>
        <DateField
          hasTime
          label={label}
          value={value ? new Date(value).getTime() : undefined}
          disabled={isLocked}
          onChange={(time) =>
            onChange(name, Number.isNaN(time) ? '' : dayjs(time).format('YYYY-MM-DDTHH:mm'))
          }
        />
      </FieldFrame>
    ) : (
      <InputField key={name} {...{ label, value }} disabled={isLocked} onChange={change(name)} />
    );
  // Each tick reports the opposite of its current state, so the parent receives the new value and
  // need not look up the old one.
  const ticks = (rows: readonly UsageRow[]): ReactNode => (
    <div style={{ display: 'grid', justifyItems: 'start' }}>
      {rows.map(({ key, label, isOn, isLocked }) => (
        <TickLine
          key={key}
          label={label}
          checked={isOn}
          disabled={isLocked}
          onChange={() => onChange(key, !isOn)}
        />
      ))}
    </div>
  );
  // The refusal comes first because it explains why the typed character had no effect. The message
  // about a taken name concerns the value in the form and is shown again once a fitting name is
  // typed, if it still applies.
  const nameError = isRefused
    ? 'Только латинские буквы, цифры, пробел, «-», «.» и «\\»'
    : isContainerTaken
      ? 'Контейнер с таким именем уже есть'
      : undefined;
  // Optional parts depend on the form: the purpose only if it is open, the further extensions and
  // the extended usages only if there are any. A list with a single policy is shown but disabled,
  // as there is nothing to choose.
  return (
    <RequestGrid>
      <SettingWrapper title="Параметры">
        <ChoiceField
          label="Идентификация заявителя"
          value={form.identificationKind}
          choices={asChoices(identificationKinds)}
          onChange={change('identificationKind')}
        />
        <ChoiceField
          label="Алгоритм"
          value={form.algorithm}
          choices={ALGORITHMS}
          onChange={change('algorithm')}
        />
        {form.isPurposeOpen && (
          <ChoiceField
            label="Назначение ключа"
            value={form.purpose}
            choices={PURPOSES}
            onChange={change('purpose')}
          />
        )}
        <div>
          <InputField
            label="Контейнер (будет создан новый)"
            value={form.containerName}
            error={nameError}
            onChange={(name) => {
              // A name is tested as a whole, so pasting text with one unsuitable character is
              // refused entirely rather than trimmed.
              const isFit = CONTAINER_NAME.test(name);
              // Set on every edit, so the next fitting name removes the message.
              setIsRefused(!isFit);
              // An unsuitable name stops here, and the parent keeps the previous one.
              if (isFit) onChange('containerName', name);
            }}
          />
          <TickLine
            label="Пометить ключи как экспортируемые"
            checked={form.isExportable}
            disabled={form.isExportLocked}
            onChange={() => onChange('export', !form.isExportable)}
          />
          <FormHelperText>
            Без этого нельзя сделать резервную копию ключа: он пропадёт вместе с этим компьютером
          </FormHelperText>
        </div>
        {form.signTool && text(form.signTool)}
        <ChoiceField
          label="Политики сертификата"
          value={form.policy}
          choices={asChoices(form.policies)}
          disabled={form.policies.length === 1}
          onChange={change('policy')}
        />
        {form.further.length > 0 && (
          <SettingWrapper title="Дополнительные расширения">{form.further.map(text)}</SettingWrapper>
        )}
      </SettingWrapper>
      <SettingWrapper title="Использование ключа">{ticks(form.usages)}</SettingWrapper>
      {form.extendedUsages.length > 0 && (
        <SettingWrapper title="Назначение сертификата (EKU)">{ticks(form.extendedUsages)}</SettingWrapper>
      )}
    </RequestGrid>
  );
}
