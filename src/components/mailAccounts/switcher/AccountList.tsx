/*
 * Lists the accounts from the store, marks the chosen one and ends with an entry for adding
 * another. It keeps no state of its own: every action goes to a callback, and the parent decides
 * what to open, close or dispatch. Choosing an account and viewing its settings are separate
 * actions of the same entry.
 */
import { Settings2, UserPlus } from 'lucide-react';
import { isSkippedBySync } from '../../../shared/mail/mailAccounts';
import { useAppSelector } from '../../../store/state';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { PanelBody } from '../../common/layout';
import { PanelEntry, PanelLine, PanelList } from '../../common/panels/PanelList';
import { AccountAvatar } from './AccountAvatar';

interface AccountListProps {
  readonly chosenId: number | undefined;
  readonly choose: (account: MailAccountRecord) => void;
  /** Shows the settings of an account. */
  readonly view: (account: MailAccountRecord) => void;
  readonly add: () => void;
}

export function AccountList({ chosenId, choose, view, add }: AccountListProps) {
  const accounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts);
  return (
    <PanelBody sx={{ px: 0 }}>
      <PanelList>
        {accounts.map((account) => {
          // Without the default, an account that has no name would have "undefined" in the label
          // of its settings button.
          const { name = '', mail } = account.mailAccountConnectionParams;
          const isChosen = account.id === chosenId;
          return (
            <PanelEntry
              key={account.id}
              picture={<AccountAvatar account={account} />}
              title={name}
              isChosen={isChosen}
              choose={() => {
                // A click on the chosen account is ignored. In `MailAccountsPanel` the drawer
                // therefore stays open, and the same account or sender is not set again.
                if (!isChosen) choose(account);
              }}
              notes={
                <>
                  <EllipsisText className="note">{mail}</EllipsisText>
                  {isSkippedBySync(account) && (
                    <EllipsisText className="note">Аккаунт недоступен</EllipsisText>
                  )}
                </>
              }
            >
              <AppIconButton
                title="Настройки"
                name={`Настройки: ${name}`}
                icon={<Settings2 />}
                clickAction={() => view(account)}
              />
            </PanelEntry>
          );
        })}
        <PanelLine />
        <PanelEntry icon={UserPlus} title="Добавить аккаунт" choose={add} />
      </PanelList>
    </PanelBody>
  );
}
