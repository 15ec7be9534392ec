/*
 * Draws one condition of a mail rule as a row of fields that depend on the condition's type.
 * VALUE_KINDS maps the type to the kind of value it needs, and this kind decides which fields
 * appear. The row keeps no state: edits are merged into the condition and handed to the parent
 * through `onChange`, while a new type takes the separate path through withType and `onType`.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { styled } from '@mui/material/styles';
import dayjs from 'dayjs';
import { X } from 'lucide-react';
import { assertNever } from '../../../shared/assertNever';
import type { RuleCondition } from '../../../types/mailRules';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { DateField } from '../../common/fields/DateField';
import { FieldError } from '../../common/fields/FieldError';
import { FieldFrame } from '../../common/fields/FieldFrame';
import { FieldRow } from '../../common/fields/FieldRow';
import { InputField } from '../../common/fields/InputField';
import { RuleRecipientsField } from '../RuleRecipientsField';
import {
  asSize,
  type FormCondition,
  comparisonsFor,
  STATUSES,
  TYPES,
  VALUE_KINDS,
  withType,
} from './ruleForm';

const MOST_ADDRESSES = 3;
/**
 * Counted in characters of the typed text, so the largest size that fits has six digits.
 */
const LONGEST_SIZE = 6;

const Row = styled('div')(({ theme: { look } }) => ({
  display: 'flex',
  gap: 8,
  paddingBottom: 4,
  borderBottom: `1px solid ${look.line.soft}`,
  '& > .fields': { flex: 1, minWidth: 0 },
  '& > .remove': { paddingTop: 27 },
}));

interface ConditionFieldsProps {
  readonly condition: FormCondition;
  /**
   * Belongs to the condition as a whole. It is shown next to whichever field holds the value.
   */
  readonly error?: string;
  readonly recent: readonly string[];
  readonly onChange: (condition: FormCondition) => void;
  /** Called when the user chooses another type. The value is still empty then, which is not yet shown as an error. */
  readonly onType: (condition: FormCondition) => void;
  /** Undefined if this is the only condition, which cannot be removed. */
  readonly remove?: () => void;
}

export function ConditionFields({
  condition,
  error,
  recent,
  onChange,
  onType,
  remove,
}: ConditionFieldsProps) {
  // The defaults only fill the fields for a condition that lacks these values. They are not
  // written into the condition until the user chooses something.
  const { type, matchSeverity = 'contain', status = 'signed' } = condition;
  // Empty for types that cannot be compared in different ways, and then the field for the
  // comparison is left out.
  const severities = comparisonsFor(type, matchSeverity);
  // The whole condition is passed on, including its `key`, by which the editor finds the one to
  // replace.
  const change = (changes: Partial<RuleCondition>): void => onChange({ ...condition, ...changes });
  // Addresses are placed below the row instead of inside it, so ValueField is skipped for them.
  const isAboutPeople = VALUE_KINDS[type] === 'people';
  // The type 'default' gets its own line for the error under the row. That line keeps a minimum
  // height, so the layout does not jump when the message appears.
  return (
    <Row>
      <div className="fields">
        <FieldRow>
          <ChoiceField
            label="Условие"
            width={170}
            value={type}
            choices={TYPES}
            onChange={(chosen) => onType(withType(condition, chosen))}
          />
          {Object.keys(severities).length > 0 && (
            <ChoiceField
              label="Сравнение"
              width={150}
              value={matchSeverity}
              choices={severities}
              onChange={(chosen) => change({ matchSeverity: chosen })}
            />
          )}
          {VALUE_KINDS[type] === 'status' && (
            <ChoiceField
              label="Письма"
              width={180}
              value={status}
              choices={STATUSES}
              onChange={(chosen) => change({ status: chosen })}
            />
          )}
          {!isAboutPeople && <ValueField {...{ condition, error, change }} />}
        </FieldRow>
        {type === 'default' && (
          <FormHelperText error role="alert" sx={{ minHeight: 16, mt: -0.5, mb: 1 }}>
            {error && <FieldError text={error} />}
          </FormHelperText>
        )}
        {isAboutPeople && (
          <RuleRecipientsField
            label="Адреса"
            value={condition.contacts}
            error={error}
            recent={recent}
            limit={MOST_ADDRESSES}
            onChange={(contacts) => change({ contacts })}
          />
        )}
      </div>
      {remove && (
        <div className="remove">
          <AppIconButton title="Удалить условие" icon={<X />} clickAction={remove} />
        </div>
      )}
    </Row>
  );
}

interface ValueFieldProps extends Pick<ConditionFieldsProps, 'condition' | 'error'> {
  readonly change: (changes: Partial<RuleCondition>) => void;
}

/**
 * Draws the field for a value that is kept as text in `value`. The different kinds share that one
 * property, so each case has to convert between it and what its field works with.
 */
function ValueField({ condition: { type, value }, error, change }: ValueFieldProps) {
  const used = VALUE_KINDS[type];
  switch (used) {
    case 'text':
      return (
        <InputField
          label="Текст"
          width={180}
          value={value}
          error={error}
          onChange={(text) => change({ value: text })}
        />
      );
    // The text goes through asSize before it reaches the condition, so the field shows the
    // converted text and not the raw input.
    case 'size':
      return (
        <InputField
          label="Размер"
          width={180}
          value={value}
          error={error}
          maxLength={LONGEST_SIZE}
          onChange={(text) => change({ value: asSize(text) })}
        />
      );
    // The condition stores an ISO string, but DateField works with milliseconds, so the value is
    // converted both ways. An empty string becomes undefined, meaning no day is chosen. NaN from
    // an incomplete input is stored as an empty string, because toISOString would throw a
    // RangeError for it. The end of the current day is the maximum, so today can still be chosen.
    case 'day':
      return (
        <FieldFrame label="День" width={180} error={error !== undefined}>
          <DateField
            label="День"
            value={value ? dayjs(value).valueOf() : undefined}
            max={dayjs().endOf('day').valueOf()}
            onChange={(time) => change({ value: Number.isNaN(time) ? '' : new Date(time).toISOString() })}
            onClear={() => change({ value: '' })}
          />
          <FormHelperText role="alert" sx={{ minHeight: 16 }}>
            {error && <FieldError text={error} />}
          </FormHelperText>
        </FieldFrame>
      );
    // Nothing to draw here: ConditionFields itself shows the fields for people and status, and the
    // last kind has no value.
    case 'people':
    case 'status':
    case 'nothing':
      return null;
    // Once each kind has its case, `used` has the type never here. A new kind in VALUE_KINDS
    // therefore needs a case above.
    default:
      return assertNever(used, null);
  }
}
