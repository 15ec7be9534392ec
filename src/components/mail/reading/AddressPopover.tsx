import Popover from '@mui/material/Popover';
import MenuItem from '@mui/material/MenuItem';
import MenuList from '@mui/material/MenuList';
import { styled } from '@mui/material/styles';
import { Copy, Search, SquarePen, UserPlus, UserRound } from 'lucide-react';
import { personWithAddress } from '../../../shared/addresses';
import { openNewContact, viewContact } from '../../../store/contacts/contactTabs';
import { beginLetter } from '../../../store/mail/drafts/beginLetter';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { CertificateIcon } from '../../certificateViews/CertificateIcon';
import { ContactAvatar } from '../../common/ContactAvatar';
import { CutText } from '../../common/CutText';
import { useTabRoute } from '../../shell/tabPlace';
import { personName, selectKnownPeople } from '../list/rowPeople';

const Card = styled('div')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  gap: 12,
  width: 320,
  padding: '16px 16px 8px',
  '& > .facts': { flex: 1, minWidth: 0 },
  '& .name': { ...typography.subtitle2 },
  '& .more': { color: palette.text.secondary },
  '& .certificates': { display: 'flex', gap: 4, marginTop: 4 },
}));

const MOST_CERTIFICATES = 3;

interface AddressCardProps {
  /** As the letter names the person. */
  readonly name: string;
  readonly email: string;
  /** Once something was chosen. */
  readonly close: () => void;
}

/** Whose address it is, and what can be done with it. */
export function AddressCard({ name, email, close }: AddressCardProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const known = useAppSelector((state) => selectKnownPeople(state).get(email.toLowerCase())?.contact);
  const person = known ?? { name, email };
  const shown = personName(person);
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
        beginLetter(route, { To: [personWithAddress(shown === email ? '' : shown, email)] }, 'Почта'),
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
      ? { text: 'О контакте', Icon: UserRound, run: doing(viewContact(known.id)) }
      : {
          text: 'Создать контакт',
          Icon: UserPlus,
          run: doing(openNewContact({ contact: { name, email }, parentRoute: route })),
        },
  ];
  return (
    <>
      <Card>
        <ContactAvatar contact={person} />
        <div className="facts">
          <CutText className="name">{shown}</CutText>
          {known?.organization && <CutText className="more">{known.organization}</CutText>}
          <CutText className="more">{email}</CutText>
          {known?.certificates && known.certificates.length > 0 && (
            <div className="certificates">
              {known.certificates.slice(0, MOST_CERTIFICATES).map(({ id, hash, category, status }) => (
                <CertificateIcon key={id ?? hash} category={category} status={status} size={20} />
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

interface AddressPopoverProps extends AddressCardProps {
  readonly anchor: HTMLElement | null;
}

export const AddressPopover = ({ anchor, ...card }: AddressPopoverProps) => (
  <Popover
    open={anchor !== null}
    anchorEl={anchor}
    onClose={card.close}
    anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
    onClick={(event) => event.stopPropagation()}
  >
    <AddressCard {...card} />
  </Popover>
);
