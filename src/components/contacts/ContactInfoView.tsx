/*
 * Turns a contact into titled sections of labelled rows. Each field is first converted to
 * something that can be shown, or to an empty value if there is nothing to show. One table then
 * assigns the results to sections and labels, empty rows are filtered out, and the rest is grouped
 * by section. A section thus appears only if at least one of its rows has a value. E-mail
 * addresses are links that begin a letter through the same action as `mailto:` links.
 */
import Box from '@mui/material/Box';
import type { ReactNode } from 'react';
import { EMPTY_PHONE } from '../../constants/addressBooks';
import { getAddress } from '../../shared/mail/addresses';
import { longDate } from '../../shared/text/dates';
import { groupByKey } from '../../shared/lists';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import { followMailLink } from '../../store/mail/drafts/beginLetter';
import { useAppDispatch } from '../../store/state';
import type { LocalContact } from '../../types/contacts';
import { Facts } from '../common/panels/Facts';
import { LinkButton } from '../common/actions/LinkButton';
import { LongText } from '../common/text/LongText';
import { PanelSection } from '../common/panels/PanelSection';
import { useTabRoute } from '../shell/tabPlace';

/**
 * These strings are both the keys for grouping and the visible headings.
 */
type Section = 'Контактная информация' | 'Рабочие данные' | 'Персональные данные' | 'Примечание';

/** Fields without a row of their own: they are part of another row, shown in the header, or not shown at all. */
type Within =
  | ('surname' | 'name' | 'middleName' | 'photo' | 'certificates')
  | ('cityNumber' | 'extension' | 'email' | 'city' | 'region' | 'postIndex')
  | ('id' | 'UID' | 'number' | 'x509' | 'isInTheBasket' | 'type' | 'adressBookId');

/**
 * Empty and null values become undefined, so that the filter at the end drops their rows.
 */
const text = (value: string | null | undefined): string | undefined =>
  value ? showDirectionMarks(value) : undefined;

/**
 * Accepts a missing list and skips empty entries as well as the `EMPTY_PHONE` placeholder. It
 * serves both phone numbers and e-mail addresses.
 */
const valuesOf = (list: LocalContact['emailArr']): readonly string[] =>
  (list ?? []).flatMap(({ value }) => (value && value !== EMPTY_PHONE ? [value] : []));

/** Shows several values of one label below each other. */
const lines = (values: readonly ReactNode[]): ReactNode =>
  values.length > 0 &&
  values.map((value, index) => (
    <Box key={index} sx={{ '& + &': { mt: 1 } }}>
      {value}
    </Box>
  ));

/**
 * Joins the desk number and the extension into one entry. Number 123 with extension 45 gives «123
 * вн. 45», and the extension alone gives « вн. 45».
 */
function phonesOf({ cityNumber, extension, mobileNumber }: LocalContact): readonly ReactNode[] {
  // The placeholder counts as no number; otherwise a contact without a desk phone would get a row
  // for it.
  const number = cityNumber === EMPTY_PHONE ? '' : cityNumber;
  // Contacts in the user's own company may have only an extension.
  const desk = (number || extension) && (
    <>
      {number}
      {extension && <Box component="span" sx={{ color: 'text.secondary' }}>{` вн. ${extension}`}</Box>}
    </>
  );
  // The desk phone comes first, then the mobile numbers. An empty `desk` is left out, so that
  // `lines` can recognise a contact without phones by the length of the list.
  return [...(desk ? [desk] : []), ...valuesOf(mobileNumber)];
}

/** A click opens a new letter to this address. */
function Address({ email }: { readonly email: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Encoding keeps characters such as `?` and `&` inside the address, where they would otherwise
  // begin or separate the parameters of the link.
  const link = `mailto:${encodeURIComponent(email)}`;
  return (
    <LinkButton sx={{ textAlign: 'left' }} onClick={() => dispatch(followMailLink(route, link))}>
      {email}
    </LinkButton>
  );
}

/** Shows the data of a contact. Sections without data are left out. */
export function ContactInfoView({ contact }: { readonly contact: LocalContact }) {
  const { email, emailArr, organization, title, organizationUnit, birthday, note } = contact;
  const listed = valuesOf(emailArr);
  // The single `email` is only a fallback for an empty list. If the list has values, they alone
  // are shown, even if `email` is not among them.
  const emails = listed.length > 0 || !email ? listed : [email];
  const { postIndex, region, city, address } = contact;
  // Each part is cleaned separately, so `getAddress` receives undefined for the empty ones.
  const postal = {
    postIndex: text(postIndex),
    region: text(region),
    city: text(city),
    address: text(address),
  };
  // The key type covers each field of `LocalContact` except those in `Within`. A field added to
  // the contact therefore fails to compile until it gets a row here or is listed there. The keys
  // serve only this check; rendering uses just the values.
  const facts: Readonly<Record<Exclude<keyof LocalContact, Within>, readonly [Section, string, ReactNode]>> =
    {
      mobileNumber: ['Контактная информация', 'Номер телефона', lines(phonesOf(contact))],
      emailArr: [
        'Контактная информация',
        'E-mail',
        lines(emails.map((one, place) => <Address key={place} email={one} />)),
      ],
      organization: ['Рабочие данные', 'Название организации', text(organization)],
      title: ['Рабочие данные', 'Должность', text(title)],
      organizationUnit: ['Рабочие данные', 'Отдел', text(organizationUnit)],
      address: ['Персональные данные', 'Адрес', getAddress(postal)],
      birthday: ['Персональные данные', 'Дата рождения', longDate(birthday)],
      note: ['Примечание', 'Заметки', note && <LongText text={note} />],
    };
  // Drops rows with nothing to show: undefined, an empty string, or the false that `lines` returns
  // for an empty list.
  const known = Object.values(facts).filter(([, , value]) => value);
  // A contact with only an organization, a title and a note gives two sections, the first with two
  // rows and the second with one.
  return Array.from(
    groupByKey(known, ([section]) => section),
    ([section, rows]) => (
      <PanelSection key={section} title={section}>
        <Facts rows={rows.map(([, label, value]) => [label, value])} />
      </PanelSection>
    ),
  );
}
