import { styled } from '@mui/material/styles';
import { useEffect, useEffectEvent } from 'react';
import { selectAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { sendReadConfirmation } from '../../../store/mail/letters/answerLetter';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import { InfoHint } from '../../common/fields/InfoHint';
import { LinkButton } from '../../common/actions/LinkButton';
import { useTabRoute } from '../../shell/tabPlace';

const Line = styled('div')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  gap: 8,
  margin: '12px 0',
  padding: '8px 12px',
  borderRadius: look.radius.small,
  backgroundColor: look.surface.shell,
}));

const HINT = `Отправитель получит уведомление о прочтении письма, если вы нажмете на
 “Отправить подтверждение”.`;

/**
 * Asks the user whether to send the read receipt that the sender has requested. If the account is set to "always", sends the
 * receipt without asking; if it is set to "never", does nothing.
 */
export function ReadConfirmationBanner({ letter }: { readonly letter: MailMessage }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const way = useAppSelector(
    (state) => selectAccount(state, letter.profileId)?.mailAccountCommonParams?.sendNoticeRead,
  );
  const isConfirmed = useAppSelector(({ messages }) => messages.confirmedIds.includes(letter.id));
  // Must not depend on `isConfirmed`: it is reset if sending fails, and the effect below would then retry for ever.
  const isAutomatic = letter.sendReadReceipt && way === 'always';
  const confirm = (): void => void dispatch(sendReadConfirmation(route, letter));
  const confirmUnasked = useEffectEvent(confirm);
  useEffect(() => {
    if (isAutomatic) confirmUnasked();
  }, [isAutomatic, letter.id]);

  if (!letter.sendReadReceipt || isConfirmed || way !== 'request') return null;
  return (
    <Line role="note">
      Отправитель письма запросил подтверждение о прочтении
      <InfoHint text={HINT} />
      <LinkButton onClick={confirm}>Отправить подверждение</LinkButton>
    </Line>
  );
}
