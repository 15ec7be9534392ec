import { styled } from '@mui/material/styles';
import { Check, TriangleAlert } from 'lucide-react';
import { getAvatarStyle } from '../../../shared/contacts/getAvatarStyle';
import { isSkippedBySync } from '../../../shared/mail/mailAccounts';
import type { MailAccountRecord } from '../../../types/mailAccount';

const Circle = styled('span')(({ theme: { look, palette, typography } }) => ({
  flexShrink: 0,
  display: 'grid',
  placeItems: 'center',
  width: 24,
  height: 24,
  borderRadius: '50%',
  '&.leftOut, & > .choose': { color: palette.background.paper, backgroundColor: look.icon.hover },
  '& > span': { ...typography.caption, fontWeight: 600 },
  '& svg': { color: 'inherit !important' },
  // In a list of accounts, a tick replaces the initial of the account under the pointer.
  '& > .choose': { display: 'none' },
  'li:not(.chosen) > .entry:hover &': {
    '& > *': { display: 'none' },
    '& > .choose': { display: 'grid', placeItems: 'center', width: 24, height: 24, borderRadius: '50%' },
  },
}));

/** Initial of an account in its own colour, or a warning if the account is no longer synced after several failures. */
export function AccountAvatar({ account }: { readonly account: MailAccountRecord }) {
  const { name = '', mail } = account.mailAccountConnectionParams;
  const isUnreachable = isSkippedBySync(account);
  return (
    <Circle
      aria-hidden
      className={isUnreachable ? 'leftOut' : undefined}
      style={isUnreachable ? undefined : getAvatarStyle(mail)}
    >
      {isUnreachable ? <TriangleAlert size={14} /> : <span>{[...name][0]?.toUpperCase()}</span>}
      <span className="choose">
        <Check size={14} />
      </span>
    </Circle>
  );
}
