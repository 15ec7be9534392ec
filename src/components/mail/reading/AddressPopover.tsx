import MenuItem from '@mui/material/MenuItem';
import MenuList from '@mui/material/MenuList';
import { styled } from '@mui/material/styles';
import Tooltip from '@mui/material/Tooltip';
import { Copy, Search, SquarePen, UserPlus, UserRound } from 'lucide-react';
import { type ReactElement, type SyntheticEvent, useRef } from 'react';
import { SECTION } from '../../../constants/sections';
import { personWithAddress, exposeLookalikeDomains } from '../../../shared/mail/addresses';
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
  // Names and addresses are never cut off here, as the user may have opened the card to read them.
  '& > .facts': { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
  '& .name': { ...typography.subtitle2 },
  '& .more': { color: palette.text.secondary },
  '& .certificates': { display: 'flex', gap: 4, marginTop: 4 },
}));

const MOST_CERTIFICATES = 3;

interface AddressCardProps {
  /** Name in the letter. */
  readonly name: string;
  readonly email: string;
  /**
   * The person's contact; null if the person has none, even if another contact has this address. If undefined, the contact is
   * found by name and address.
   */
  readonly contact?: ContactEntry | null;
  /** Certificate with which the person has signed the letter. If the user creates a contact, the contact gets it. */
  readonly certificate?: PkiItem;
  /** Called after an action was chosen. */
  readonly close: () => void;
}

/** Details of a person, and actions such as writing to them. */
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
          <div className="more">{exposeLookalikeDomains(email)}</div>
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

/**
 * React also passes events in the card to the elements around the name. Without this, a click in the card would act on them, too.
 */
const keepHere = (event: SyntheticEvent): void => event.stopPropagation();

interface AddressPopoverProps extends Omit<AddressCardProps, 'close'> {
  readonly isShown: boolean;
  readonly show: (isShown: boolean) => void;
  /** Element that opens the card when the pointer rests on it. */
  readonly children: ReactElement;
}

export function AddressPopover({ isShown, show, children, ...card }: AddressPopoverProps) {
  /**
   * The card opens only after the pointer has moved over the name (`hasMoved`). Otherwise it would also open if the name appears
   * under a resting pointer, for example after a click on something else. `isWaited` means that the usual delay is over, so that
   * the first movement opens the card.
   */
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
