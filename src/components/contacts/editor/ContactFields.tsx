/*
 * Renders the inputs of the contact form in four sections, while the parent holds the values and
 * errors. Plain text inputs come from one table, which gives each field its section, label and
 * width; phone numbers and e-mails are lists with buttons to add and remove entries. Every edit
 * goes up through `change` as a partial form, and the new text appears when the parent passes it
 * back in `values`. Errors arrive by field name, or by field and index for list entries, as in
 * "emailArr.1". Only the time of the first render and the fact that an entry was added are kept
 * here.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { styled } from '@mui/material/styles';
import { CirclePlus, X } from 'lucide-react';
import { useState } from 'react';
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { getAddress } from '../../../shared/mail/addresses';
import { longDate } from '../../../shared/text/dates';
import { getObjectKeys } from '../../../shared/objects';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { DateField } from '../../common/fields/DateField';
import { FieldError } from '../../common/fields/FieldError';
import { FieldFrame } from '../../common/fields/FieldFrame';
import { FieldRow } from '../../common/fields/FieldRow';
import { FormSection } from '../../common/fields/FormSection';
import { InputField } from '../../common/fields/InputField';
import type { ContactForm, FormErrors, ListField, TextField } from './contactForm';
import { PhoneMaskInput } from './PhoneMaskInput';

const Entry = styled('div')({
  display: 'flex',
  alignItems: 'flex-start',
  gap: 4,
  width: '100%',
  // Aligns the button with the field, which has a label above it.
  '& > .button': { marginTop: 23 },
});

interface TextInput {
  /**
   * Decides which group of inputs the field is drawn in, through `fieldsIn`. A field of section
   * 'more' also counts towards the error notice in the summary.
   */
  readonly section: 'person' | 'job' | 'reach' | 'more';
  readonly label: string;
  readonly width: number;
  /**
   * Only the note sets this; the other fields pass undefined on to the input.
   */
  readonly minRows?: number;
}

/** In the order of the form. */
const INPUTS: Readonly<Record<TextField, TextInput>> = {
  surname: { section: 'person', label: 'Фамилия', width: 200 },
  name: { section: 'person', label: 'Имя', width: 200 },
  middleName: { section: 'person', label: 'Отчество', width: 200 },
  organization: { section: 'job', label: 'Название организации', width: 640 },
  organizationUnit: { section: 'job', label: 'Отдел', width: 300 },
  title: { section: 'job', label: 'Должность', width: 300 },
  cityNumber: { section: 'reach', label: 'Городской номер телефона', width: 300 },
  extension: { section: 'reach', label: 'вн.', width: 100 },
  region: { section: 'more', label: 'Регион', width: 180 },
  city: { section: 'more', label: 'Город', width: 180 },
  address: { section: 'more', label: 'Улица, Дом, Квартира', width: 420 },
  postIndex: { section: 'more', label: 'Индекс', width: 130 },
  note: { section: 'more', label: 'Заметки', width: 560, minRows: 3 },
};

/**
 * Filters the keys of INPUTS without sorting them, so moving an entry in that table moves the
 * input on the screen.
 */
const fieldsIn = (section: TextInput['section']): readonly TextField[] =>
  getObjectKeys(INPUTS).filter((field) => INPUTS[field].section === section);

interface ContactFieldsProps {
  readonly values: ContactForm;
  readonly errors: FormErrors;
  /**
   * Receives only the fields that differ. A list is passed as a whole new array, even if one entry
   * was edited.
   */
  readonly change: (changes: Partial<ContactForm>) => void;
  /** In a new contact, the first field gets the focus. */
  readonly isNew: boolean;
}

export function ContactFields({ values, errors, change, isNew }: ContactFieldsProps) {
  // Read once on mount, so the latest birthday that can be picked stays the same through all
  // renders of an open form.
  const [today] = useState(() => Date.now());
  /** Whether the user has added a phone number or address. Fields that appear after that get the focus. */
  const [hasAdded, setHasAdded] = useState(false);
  // Builds the inputs of one section. The computed key in `change` lets one handler serve every
  // text field.
  const texts = (section: TextInput['section']) =>
    fieldsIn(section).map((field) => {
      const { label, width, minRows } = INPUTS[field];
      // The mask covers the city number but not `extension`, which is a plain input beside it.
      const Field = field === 'cityNumber' ? PhoneMaskInput : InputField;
      return (
        <Field
          key={field}
          {...{ label, width, minRows }}
          value={values[field]}
          error={errors[field]}
          autoFocus={isNew && field === 'surname'}
          onChange={(value) => change({ [field]: value })}
        />
      );
    });

  // Draws one row per entry. The first has the full label and the add button, later ones a number
  // and a remove button, such as "E-mail 2". Since the first row cannot be removed, the list never
  // becomes empty through this form.
  const list = (field: ListField, label: string) => {
    const Field = field === 'mobileNumber' ? PhoneMaskInput : InputField;
    const entries = values[field];
    // Relies on a list with at least one entry, which `formOf` ensures by ending each list with an
    // empty one.
    const last = entries.at(-1)!;
    const empty = field === 'mobileNumber' ? EMPTY_PHONE : '';
    // A partly typed number such as "+7 (912) 34_-__-__" still contains "_", so it is not
    // complete. With two entries, the error looked up is that of index 1, the last one.
    const isComplete = last !== '' && !last.includes('_') && !errors[`${field}.${entries.length - 1}`];
    // The check is needed because the button can be pressed while the last entry is unfinished or
    // invalid; then nothing is added. `hasAdded` is set together with the change, so the new row
    // takes the focus when it mounts.
    const addNext = () => {
      if (!isComplete) return;
      setHasAdded(true);
      change({ [field]: [...entries, empty] });
    };
    // Rows are keyed by position. After the second of three entries is removed, the third value
    // moves into the second row and the last row unmounts. `with` and `filter` return copies, so
    // the array in `values` is not modified.
    return entries.map((value, place) => (
      <Entry key={place}>
        <Field
          label={place === 0 ? label : `${label} ${place + 1}`}
          value={value}
          error={errors[`${field}.${place}`]}
          autoFocus={place > 0 && hasAdded}
          onChange={(next) => change({ [field]: entries.with(place, next) })}
        />
        <span className="button">
          {place === 0 ? (
            <AppIconButton
              title="Добавить"
              name={`${label}: добавить`}
              icon={<CirclePlus />}
              // Stays enabled if the value is invalid, because the value is checked only when Tab moves the focus to this button.
              disabled={last === '' || last === EMPTY_PHONE}
              clickAction={addNext}
            />
          ) : (
            <AppIconButton
              title="Удалить"
              name={`${label} ${place + 1}: удалить`}
              icon={<X />}
              clickAction={() => change({ [field]: entries.filter((_, index) => index !== place) })}
            />
          )}
        </span>
      </Entry>
    ));
  };

  const { postIndex, region, city, address } = values;
  // Empty parts are filtered out before joining, so a contact with only a note shows just the
  // note, without stray commas. If all are empty, the summary names what the section is for.
  const more = [longDate(values.birthday), getAddress({ postIndex, region, city, address }), values.note];
  // Covers the birthday separately because it is not in INPUTS. One error in this section is
  // enough to replace the summary with the error notice.
  const isWrong = ['birthday', ...fieldsIn('more')].some((field) => errors[field]);
  return (
    <>
      <FormSection title="Личная информация">
        {/* The error text below the surname is about all three names, so it continues below the others instead of wrapping. */}
        <FieldRow sx={{ '& .MuiFormHelperText-root': { whiteSpace: 'nowrap' } }}>{texts('person')}</FieldRow>
      </FormSection>
      <FormSection title="Рабочие данные">
        <FieldRow>{texts('job')}</FieldRow>
      </FormSection>
      <FormSection title="Контактная информация">
        <FieldRow>
          {texts('reach')}
          {list('mobileNumber', 'Мобильный номер телефона')}
          {list('emailArr', 'E-mail')}
        </FieldRow>
      </FormSection>
      <FormSection
        title="Дополнительная информация"
        summary={
          isWrong ? (
            <FormHelperText error component="div">
              <FieldError text="Здесь надо что-то исправить" />
            </FormHelperText>
          ) : (
            <EllipsisText>
              {more.filter(Boolean).join(', ') || 'День рождения, адрес, примечание'}
            </EllipsisText>
          )
        }
      >
        <FieldRow>
          <FieldFrame label="День рождения" width={180} error={errors.birthday !== undefined}>
            <DateField
              label="День рождения"
              value={values.birthday}
              max={today}
              beginsWithYear
              onChange={(birthday) => change({ birthday })}
              onClear={() => change({ birthday: undefined })}
            />
            <FormHelperText role="alert" sx={{ minHeight: 16 }}>
              {errors.birthday && <FieldError text={errors.birthday} />}
            </FormHelperText>
          </FieldFrame>
          {texts('more')}
        </FieldRow>
      </FormSection>
    </>
  );
}
