import { SECTION } from '../../constants/sections';
import type { ApiQuestion } from '../../types/webApi';
import { loadMailAccounts } from '../mail/accounts/loadMailAccounts';
import { selectChosenAccount } from '../mail/accounts/mailAccountsSlice';
import { beginLetter } from '../mail/drafts/beginLetter';
import { defaultOptionsOf } from '../mail/drafts/openNewLetter';
import type { AppThunk } from '../state';
import { selectErrorRoute } from '../user/selectors';
import { answerCommand, refuseCommand } from './answers';
import { selectCommand } from './commandTabs';

/** Opens a new letter for a web service or local program. Options that are on by default in the mail account stay on. */
export const openNewMessageTabFromRequest =
  (command: ApiQuestion<'newLetter'>): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { key, isLocal } = command.parsedURL;
    // If the command has started the program, the mail accounts are not loaded yet.
    if (!selectChosenAccount(getState())) await dispatch(loadMailAccounts());
    if (!selectCommand(getState(), 'newLetter', key)) return;
    const account = selectChosenAccount(getState());
    const { to, cc, bcc, subject, content, htmlContent, files, ...wish } = command.question;
    const habits = defaultOptionsOf(account);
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

/**
 * Answers the command that has requested a letter. Called after the tab of the letter is closed, when it is known whether it was
 * sent. Does nothing for other letters.
 */
export const answerWithLetter =
  (key: string, isSent: boolean): AppThunk =>
  (dispatch, getState) => {
    const command = selectCommand(getState(), 'newLetter', key);
    if (command) dispatch(answerCommand(command, { isCanceled: !isSent }));
  };
