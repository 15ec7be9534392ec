/*
 * Shows a mark for the requested receipts of a letter and, in its popover, the recipients grouped
 * by what they have confirmed. Grouping, counting and completeness come from reports.ts; the code
 * here turns them into an icon, a class name and short lists. Names are looked up among known
 * people while each entry renders.
 */
import { styled } from '@mui/material/styles';
import { CheckCheck, MailCheck } from 'lucide-react';
import { useState } from 'react';
import { columnTime } from '../../../shared/text/dates';
import { useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import { LinkButton } from '../../common/actions/LinkButton';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { personName, selectKnownPeople } from '../../mail/list/rowPeople';
import { MarkPopover } from './MarkPopover';
import { isFromRecipient, recipientCount, type ReportEntry, reportSections, reportState } from './reports';

const FIRST_ENTRIES = 2;

const Mark = styled(MarkPopover)(({ theme: { look } }) => ({
  color: look.letter.plain,
  '&.complete': { color: look.progress.bar },
}));

const Sections = styled('div')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  minWidth: 360,
  padding: '0 24px 16px',
  '& h3': { ...typography.subtitle2, display: 'flex', justifyContent: 'space-between', margin: '8px 0 4px' },
  '& time, & .count': {
    ...typography.body2,
    color: palette.text.secondary,
    fontVariantNumeric: 'tabular-nums',
  },
  '& ul': { margin: 0, padding: 0, listStyle: 'none' },
  '& li': { display: 'flex', alignItems: 'center', gap: 8, height: 32 },
  '& .person': { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
}));

/**
 * Silent recipients have no time, and nothing is rendered for them.
 */
const Time = ({ time }: Pick<ReportEntry, 'time'>) => time && <time>{columnTime(time)}</time>;

function Entry({ email, time }: ReportEntry) {
  // An address that is not among the known people still gets an avatar and a name, made from a
  // bare object with its email.
  const person = useAppSelector((state) => selectKnownPeople(state).get(email)?.contact) ?? { email };
  return (
    <li>
      <ListAvatar contact={person} size={24} />
      <span className="person">{personName(person)}</span>
      <Time time={time} />
    </li>
  );
}

/**
 * With delivery reports off, the read flag is not looked at, so a letter that asks for neither
 * would also be described as asking for a read receipt.
 */
const askedReports = ({ enableDeliveryReport, enableReadReport }: MailMessage): string => {
  if (!enableDeliveryReport) return 'о прочтении';
  return enableReadReport ? 'о доставке и прочтении' : 'о доставке';
};

/** Icon that shows whether the recipients have received or read a sent letter. A click opens the list of recipients. */
export function ReportStatusPopover({ letter }: { readonly letter: MailMessage }) {
  // One flag serves all sections: a click on the button of one list expands the others, too.
  const [showsAll, setShowsAll] = useState(false);
  const { isRead, isComplete } = reportState(letter);
  // Counts To, Cc and Bcc, though silent people are listed from To only. With boris in To and a
  // silent vera in Cc, his receipt gives "1/2" and no section names her.
  const count = recipientCount(letter);
  const Icon = isRead ? CheckCheck : MailCheck;
  return (
    <Mark
      title={`Письмо с уведомлением ${askedReports(letter)}`}
      icon={<Icon size={18} aria-hidden />}
      className={isComplete ? 'complete' : undefined}
    >
      {() => (
        <Sections>
          {reportSections(letter).map(({ title: name, entries }) => {
            // For a single recipient the heading alone says enough, so the time takes the place of
            // the count and the list is left out. A receipt from a different address must still be
            // listed, or it would look like the recipient's own. The length check comes first and
            // makes `entries[0]!` valid.
            const isAlone = count === 1 && entries.length === 1 && isFromRecipient(letter, entries[0]!);
            return (
              <section key={name}>
                <h3>
                  {name}
                  {isAlone ? (
                    <Time {...entries[0]!} />
                  ) : (
                    <span className="count">{`${entries.length}/${count}`}</span>
                  )}
                </h3>
                {!isAlone && (
                  <ul>
                    {entries.slice(0, showsAll ? undefined : FIRST_ENTRIES).map((entry, place) => (
                      <Entry key={place} {...entry} />
                    ))}
                  </ul>
                )}
                {!isAlone && !showsAll && entries.length > FIRST_ENTRIES && (
                  <LinkButton
                    onClick={() => setShowsAll(true)}
                  >{`Ещё ${entries.length - FIRST_ENTRIES}`}</LinkButton>
                )}
              </section>
            );
          })}
        </Sections>
      )}
    </Mark>
  );
}
