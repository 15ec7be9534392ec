import type { CSSProperties } from 'react';
import { getEmail, personWithAddress } from '../../../shared/mail/addresses';
import { letterDate } from '../../../shared/text/dates';
import { foldText } from '../../../shared/text/foldText';
import { letterVerdict, signerInWords } from '../../../shared/mail/letterVerdict';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { selectNamedFinder } from '../../../store/mail/drafts/peopleByAddress';
import { type RootState, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { MailMessage } from '../../../types/mailMessage';
import { ListAvatar } from '../../common/icons/ListAvatar';
import type { Column } from '../../common/table/column';
import { RowName } from '../../common/table/RowName';
import { useToday } from '../../common/useToday';
import { DATE_WIDTH } from './LetterListStyles';
import { ListRowStatusIcons, useSignCount } from './ListRowStatusIcons';
import { personName, rowPeople, selectKnownPeople } from './rowPeople';

/** Invisible characters with which newsletters fill the preview of a letter. Older stored previews contain them as "&zwnj;". */
const FILLING = /(?:(?:\u200C|&zwnj;)\s*){2,}|\u2800/g;

interface Kind {
  /** Whether the column is called "Кому" instead of "От", as in folders of sent letters and drafts. */
  readonly showsRecipients: boolean;
  readonly isSent: boolean;
}

interface CellProps {
  readonly letter: MailMessage;
}

/** Ignores the order of the words: "Белова Анна" is the same person as "Анна Белова". */
const isSamePerson = (...names: readonly (string | undefined)[]): boolean =>
  new Set(names.map((name = '') => foldText(name).split(' ').sort().join(' '))).size === 1;

const classOf = ({ isViewed }: MailMessage, name = ''): string => (isViewed ? name : `${name} unread`);
const subjectOf = ({ Subject }: MailMessage): string => showDirectionMarks(Subject || 'Без темы');
const beginningOf = ({ preview }: MailMessage): string =>
  showDirectionMarks(preview.replace(FILLING, ' ').trim());

interface PeopleCellProps extends CellProps, Kind {
  readonly isTall?: boolean;
}

/** Whether the user has written the letter. Only its folder counts, because anyone can put the user's address into `From`. */
const selectIsWrittenHere = ({ messages }: RootState, { Folder_ID, profileId }: MailMessage): boolean => {
  const flags = messages.folders[profileId]?.find(({ id }) => id === Folder_ID)?.parsedFlags;
  return Boolean(flags?.SentMail || flags?.Drafts);
};

function PeopleCell({ letter, showsRecipients: isRecipientColumn, isSent, isTall }: PeopleCellProps) {
  // Whether the row shows recipients or the sender. In a conversation, this depends on whether its newest letter was sent or
  // received.
  const showsRecipients = useAppSelector((state) => selectIsWrittenHere(state, letter));
  const signs = useSignCount(letter, isSent);
  const known = useAppSelector(selectKnownPeople);
  const people = rowPeople(letter, showsRecipients, known, useAppSelector(selectNamedFinder));
  const avatar = <ListAvatar contact={people[0]!} />;
  const shown = people.map(personName).join(', ');
  // Compare the signer with the name that the user sees. It may come from an address book and differ from the one in the letter.
  const From = people.length > 1 ? letter.From : personWithAddress(shown, getEmail(letter.From ?? ''));
  const verdict = letterVerdict({ ...letter, From }, useAppSelector(selectIsProviderMissing));
  const { signer } = verdict;
  const isSignerTold = letter.isSigned && !showsRecipients && !isSamePerson(signer, shown);
  // The signer comes first, because long texts are cut off at the end.
  const signed = isSignerTold && (signer && shown ? `${signer} (${shown})` : signerInWords(verdict));
  const names = (
    <span className="line people">
      {showsRecipients && !isRecipientColumn && 'Кому: '}
      {showDirectionMarks(signed || shown)}
    </span>
  );
  // For screen readers, which do not announce bold text.
  const unread = !letter.isViewed && <span className="heard">Не прочитано</span>;
  if (!isTall)
    return (
      <span className={classOf(letter)}>
        {unread}
        <RowName icon={avatar}>{names}</RowName>
      </span>
    );
  return (
    <span className={classOf(letter, 'tall')}>
      {unread}
      {avatar}
      <span className="lines" style={{ '--signs': signs } as CSSProperties}>
        {names}
        <span className="line subject">{subjectOf(letter)}</span>
        <span className="line beginning">{beginningOf(letter)}</span>
      </span>
    </span>
  );
}

function SubjectCell({ letter }: CellProps) {
  const beginning = beginningOf(letter);
  return (
    <span className={classOf(letter, 'line')}>
      <span className="subject">{subjectOf(letter)}</span>
      {beginning && <span className="beginning">{`\u00A0-\u00A0${beginning}`}</span>}
    </span>
  );
}

function DateText({ letter }: CellProps) {
  useToday();
  return (
    <time className={classOf(letter)} dateTime={letter.Date ?? ''}>
      {letterDate(letter.Date)}
    </time>
  );
}

/** Returns the columns of the list. Beside an opened letter, rows have three lines, with the icons below the date. */
export const letterColumns = (kind: Kind): readonly Column<MailMessage>[] => [
  {
    id: 'contactNameDataKey',
    title: kind.showsRecipients ? 'Кому' : 'От',
    share: 0.25,
    minWidth: 240,
    cell: (letter) => <PeopleCell {...kind} letter={letter} />,
    besidePanel: {
      share: 1,
      minWidth: 160,
      cell: (letter) => <PeopleCell {...kind} letter={letter} isTall />,
    },
  },
  {
    id: 'subjectDataKey',
    title: 'Тема',
    share: 0.75,
    minWidth: 200,
    cell: (letter) => <SubjectCell letter={letter} />,
    besidePanel: false,
  },
  {
    id: 'marks',
    title: '',
    share: 0,
    minWidth: 150,
    cell: (letter) => <ListRowStatusIcons letter={letter} isSent={kind.isSent} isInColumns />,
    besidePanel: false,
  },
  {
    id: 'dateDataKey',
    title: 'Дата',
    share: 0,
    minWidth: DATE_WIDTH,
    isAtEnd: true,
    cell: (letter) => <DateText letter={letter} />,
    besidePanel: {
      cell: (letter) => (
        <span className="aboveBeginning">
          <DateText letter={letter} />
          <ListRowStatusIcons letter={letter} isSent={kind.isSent} />
        </span>
      ),
    },
  },
];
