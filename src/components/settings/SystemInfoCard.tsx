/*
 * Shows the system information from the store and turns the same data into one plain text, which
 * both buttons use. Saving hands the text to the main process together with a file name. Sending
 * opens a new letter in the program if a mail account is chosen, and otherwise a `mailto:` link to
 * the support address.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import { APP_WITH_MAIL, SUPPORT_MAIL } from '../../constants/build';
import { selectChosenAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { openNewLetter } from '../../store/mail/drafts/openNewLetter';
import { openExternalLink } from '../../store/requests/openExternalLink';
import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import { Facts } from '../common/panels/Facts';
import { useTabRoute } from '../shell/tabPlace';
import { systemFacts, systemInfoText } from './systemInfoText';

/** System information that the user can save or send to the support team. */
export function SystemInfoCard() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const systemInfo = useAppSelector(({ user }) => user.aboutInfo.systemInfo);
  const content = systemInfoText(systemInfo);

  const save = (): void => {
    void dispatch(
      withFailureNotice(route, () =>
        requestMain('saveSystemInformation', { fileName: 'system-info.txt', content }),
      ),
    );
  };
  const hasAccount = useAppSelector((state) => selectChosenAccount(state) !== undefined);
  // The link carries the text in its query, so it must be encoded: it contains spaces, line breaks
  // and Cyrillic letters.
  const send = (): void => {
    if (hasAccount) {
      // The separator must match the one with which `systemInfoText` joins its lines. Each line
      // becomes its own paragraph, because HTML would show plain line breaks as spaces.
      const lines = content.split('\r\n').map((line) => `<p>${line}</p>`);
      dispatch(openNewLetter({ content: lines.join(''), preview: content }, route));
    } else openExternalLink(`mailto:${SUPPORT_MAIL}?body=${encodeURIComponent(content)}`);
  };

  return (
    <>
      <Facts rows={systemFacts(systemInfo)} />
      <Box sx={{ display: 'flex', gap: 2, mt: 3 }}>
        <Button variant="outlined" onClick={save}>
          Сохранить в файл
        </Button>
        {APP_WITH_MAIL && (
          <Button variant="outlined" onClick={send}>
            Отправить по почте
          </Button>
        )}
      </Box>
    </>
  );
}
