import { SECTION } from '../../constants/sections';
import type { ApiQuestion } from '../../types/webApi';
import { loadMailAccounts } from '../mail/accounts/loadMailAccounts';
import { selectChosenAccount } from '../mail/accounts/mailAccountsSlice';
import { beginLetter } from '../mail/drafts/beginLetter';
import { habitsOf } from '../mail/drafts/openNewLetter';
import type { AppThunk } from '../state';
import { selectErrorRoute } from '../user/selectors';
import { answerCommand, refuseCommand } from './answers';
import { selectCommand } from './commandTabs';

/** A letter that a service or a program has begun: the user finishes it. What his account does anyway stays so. */
export const openNewMessageTabFromRequest =
  (command: ApiQuestion<'newLetter'>): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { key, isLocal } = command.parsedURL;
    // The command may have started the program.
    if (!selectChosenAccount(getState())) await dispatch(loadMailAccounts());
    if (!selectCommand(getState(), 'newLetter', key)) return;
    const account = selectChosenAccount(getState());
    const { to, cc, bcc, subject, content, htmlContent, files, ...wish } = command.question;
    const habits = habitsOf(account);
    const letter = {
      ...{ key, files, To: to, Cc: cc, Bcc: bcc, Subject: subject, content: htmlContent, preview: content },
      isUnasked: !isLocal,
      enableDeliveryReport: wish.deliveryReport || habits.enableDeliveryReport,
      enableReadReport: wish.readReport || habits.enableReadReport,
      sign: wish.sign || habits.sign,
      encrypt: wish.encrypt || habits.encrypt,
    };
    dispatch(beginLetter(selectErrorRoute(getState()), letter, SECTION.api));
    if (!account) dispatch(refuseCommand(command));
  };

/** The letter of a command has gone out, or was put aside for good. Nothing happens for the user's own letters. */
export const answerWithLetter =
  (key: string, isSent: boolean): AppThunk =>
  (dispatch, getState) => {
    const command = selectCommand(getState(), 'newLetter', key);
    if (command) dispatch(answerCommand(command, { isCanceled: !isSent }));
  };
