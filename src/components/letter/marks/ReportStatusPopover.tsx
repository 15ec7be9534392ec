import Popover from '@mui/material/Popover';
import { styled } from '@mui/material/styles';
import { CheckCheck, MailCheck, X } from 'lucide-react';
import { useState } from 'react';
import { columnTime } from '../../../shared/dates';
import { useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import { AppIconButton } from '../../common/AppIconButton';
import { LinkButton } from '../../common/LinkButton';
import { ListAvatar } from '../../common/ListAvatar';
import { PanelHead } from '../../common/PanelHead';
import { personName, selectKnownPeople } from '../../mail/list/rowPeople';
import { recipientCount, type ReportEntry, reportSections, reportState } from './reports';

const FIRST_ENTRIES = 2;

const Trigger = styled('button')(({ theme: { look } }) => ({
  all: 'unset',
  display: 'flex',
  cursor: 'pointer',
  color: look.letter.plain,
  '&.complete': { color: look.progress.bar },
  '&:focus-visible': { outline: `${look.focus.width}px solid ${look.focus.color}` },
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

const Time = ({ time }: Pick<ReportEntry, 'time'>) => time && <time>{columnTime(time)}</time>;

function Entry({ email, time }: ReportEntry) {
  const person = useAppSelector((state) => selectKnownPeople(state).get(email)?.contact) ?? { email };
  return (
    <li>
      <ListAvatar contact={person} size={24} />
      <span className="person">{personName(person)}</span>
      <Time time={time} />
    </li>
  );
}

const askedReports = ({ enableDeliveryReport, enableReadReport }: MailMessage): string => {
  if (!enableDeliveryReport) return 'о прочтении';
  return enableReadReport ? 'о доставке и прочтении' : 'о доставке';
};

/** Whether a sent letter has arrived and was read: told by the colour of a sign, and for each recipient after a click. */
export function ReportStatusPopover({ letter }: { readonly letter: MailMessage }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [showsAll, setShowsAll] = useState(false);
  const { isRead, isComplete } = reportState(letter);
  const count = recipientCount(letter);
  const title = `Письмо с уведомлением ${askedReports(letter)}`;
  const Icon = isRead ? CheckCheck : MailCheck;
  const close = (): void => setAnchor(null);
  return (
    // The row below hears nothing of what is clicked here.
    <span onClick={(event) => event.stopPropagation()}>
      <Trigger
        type="button"
        aria-label={title}
        className={isComplete ? 'complete' : undefined}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        <Icon size={18} aria-hidden />
      </Trigger>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={close}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
      >
        <PanelHead title={title}>
          <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
        </PanelHead>
        <Sections>
          {reportSections(letter).map(({ title: name, entries }) => (
            <section key={name}>
              <h3>
                {name}
                {count === 1 ? (
                  <Time {...entries[0]!} />
                ) : (
                  <span className="count">{`${entries.length}/${count}`}</span>
                )}
              </h3>
              {count !== 1 && (
                <ul>
                  {entries.slice(0, showsAll ? undefined : FIRST_ENTRIES).map((entry, place) => (
                    <Entry key={place} {...entry} />
                  ))}
                </ul>
              )}
              {count !== 1 && !showsAll && entries.length > FIRST_ENTRIES && (
                <LinkButton
                  onClick={() => setShowsAll(true)}
                >{`Ещё ${entries.length - FIRST_ENTRIES}`}</LinkButton>
              )}
            </section>
          ))}
        </Sections>
      </Popover>
    </span>
  );
}
