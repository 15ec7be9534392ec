import MenuItem from '@mui/material/MenuItem';
import MenuList from '@mui/material/MenuList';
import { styled } from '@mui/material/styles';
import Tooltip from '@mui/material/Tooltip';
import { Copy, Search, SquarePen, UserPlus, UserRound } from 'lucide-react';
import { type ReactElement, type SyntheticEvent, useRef } from 'react';
import { SECTION } from '../../../constants/sections';
import { personWithAddress, withOpenDomains } from '../../../shared/mail/addresses';
import { openContact, openNewContactTab } from '../../../store/contacts/contactTabs';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { beginLetter } from '../../../store/mail/drafts/beginLetter';
import { selectNameAt, selectPersonOf } from '../../../store/mail/drafts/peopleByAddress';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { PkiItem } from '../../../types/pkiItem';
import { TOOLTIP_DELAY_MS } from '../../common/text/AppTooltip';
import { KeptCertificateIcon } from '../../certificateViews/KeptCertificateIcon';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { useTabRoute } from '../../shell/tabPlace';

const Card = styled('div')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  gap: 12,
  width: 320,
  padding: '16px 16px 8px',
  // Whoever rests on a cut name wants to read it whole.
  '& > .facts': { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
  '& .name': { ...typography.subtitle2 },
  '& .more': { color: palette.text.secondary },
  '& .certificates': { display: 'flex', gap: 4, marginTop: 4 },
}));

const MOST_CERTIFICATES = 3;

interface AddressCardProps {
  /** As the letter names the person. */
  readonly name: string;
  readonly email: string;
  /** Found by name and address if left out. Null if none of the contacts with the address is the person. */
  readonly contact?: ContactEntry | null;
  /** With which he has signed the letter; a new contact gets it. */
  readonly certificate?: PkiItem;
  /** Once something was chosen. */
  readonly close: () => void;
}

/** Whose address it is, and what can be done with it. */
function AddressCard({ name, email, contact, certificate, close }: AddressCardProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const known = useAppSelector((state) =>
    contact === undefined ? selectPersonOf(state, personWithAddress(name, email)) : (contact ?? undefined),
  );
  const person = known ?? { name, email };
  const knownName = useAppSelector((state) => known && selectNameAt(state, known, email));
  const shown = (knownName ?? name) || email;
  const doing = (action: AppThunk<unknown>) => () => {
    void dispatch(action);
    close();
  };
  const actions = [
    {
      text: 'Копировать адрес',
      Icon: Copy,
      run: () => {
        void navigator.clipboard.writeText(email);
        close();
      },
    },
    {
      text: 'Написать письмо',
      Icon: SquarePen,
      run: doing(
        beginLetter(route, { To: [personWithAddress(shown === email ? '' : shown, email)] }, SECTION.mail),
      ),
    },
    {
      text: 'Найти все письма',
      Icon: Search,
      run: doing((inStore) => {
        inStore(messagesActions.saveFilterParams({ From: email }));
        inStore(userActions.createNewTab({ route: MAIL_ROUTE, label: 'Почта' }));
      }),
    },
    known
      ? { text: 'О контакте', Icon: UserRound, run: doing(openContact(known.id)) }
      : {
          text: 'Создать контакт',
          Icon: UserPlus,
          run: doing(
            openNewContactTab({
              contact: { name, email },
              certificates: certificate && [certificate],
              parentRoute: route,
            }),
          ),
        },
  ];
  return (
    <>
      <Card>
        <ListAvatar contact={person} size={40} />
        <div className="facts">
          <div className="name">{shown}</div>
          {known?.organization && <div className="more">{known.organization}</div>}
          <div className="more">{withOpenDomains(email)}</div>
          {known?.certificates && known.certificates.length > 0 && (
            <div className="certificates">
              {known.certificates.slice(0, MOST_CERTIFICATES).map((certificate, place) => (
                <KeptCertificateIcon key={place} certificate={certificate} />
              ))}
            </div>
          )}
        </div>
      </Card>
      <MenuList disablePadding>
        {actions.map(({ text, Icon, run }) => (
          <MenuItem key={text} onClick={run}>
            <Icon size={18} />
            {text}
          </MenuItem>
        ))}
      </MenuList>
    </>
  );
}

const CARD = {
  tooltip: {
    sx: { p: 0, maxWidth: 'none', boxShadow: 1, backgroundColor: 'background.paper', color: 'text.primary' },
  },
};

/** What stands around the card hears nothing of what is done in it. */
const keepHere = (event: SyntheticEvent): void => event.stopPropagation();

interface AddressPopoverProps extends Omit<AddressCardProps, 'close'> {
  readonly isShown: boolean;
  readonly show: (isShown: boolean) => void;
  /** Whoever rests the pointer on it sees the card, and can go on into that. */
  readonly children: ReactElement;
}

export function AddressPopover({ isShown, show, children, ...card }: AddressPopoverProps) {
  /** A person may appear under a pointer that rests where something else was pressed: nobody asks for his card. */
  const pointer = useRef({ hasMoved: false, isWaited: false });
  return (
    <Tooltip
      open={isShown}
      onOpen={() => {
        if (pointer.current.hasMoved) show(true);
        else pointer.current.isWaited = true;
      }}
      onClose={() => show(false)}
      onMouseMove={({ movementX, movementY }) => {
        if (movementX === 0 && movementY === 0) return;
        if (pointer.current.isWaited) show(true);
        pointer.current = { hasMoved: true, isWaited: false };
      }}
      onPointerLeave={() => (pointer.current = { hasMoved: false, isWaited: false })}
      enterDelay={TOOLTIP_DELAY_MS}
      enterNextDelay={TOOLTIP_DELAY_MS}
      disableFocusListener
      describeChild
      placement="bottom-start"
      slotProps={CARD}
      title={
        isShown && (
          <div onMouseDown={keepHere} onClick={keepHere}>
            <AddressCard {...card} close={() => show(false)} />
          </div>
        )
      }
    >
      {children}
    </Tooltip>
  );
}
