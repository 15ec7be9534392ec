/*
 * Shows the signature under a letter and lets the user edit or replace it for that letter alone.
 * The signature comes from the letter's own choice in the store or, failing that, from the
 * account. Editing the text and picking from the menu both write a complete choice under the tab
 * key, which then takes precedence over the account. If a certificate is found for the letter, its
 * lines appear below the text, or instead of it when the text is the program's own. The menu also
 * leads to the signature page of the account settings.
 */
import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { PRODUCT_PAGE } from '../../constants/build';
import { PRODUCT_NAME, SIGNED_FOOTER_PREFIX } from '../../constants/mailFooters';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { editMailAccount, AccountPage } from '../../store/mail/accounts/editMailAccount';
import { signatureEditor } from '../../store/mail/drafts/letterEditors';
import {
  certificateLines,
  isOfProgram,
  namedCertificate,
  signatureOf,
  toChosenSign,
} from '../../store/mail/drafts/signature';
import { messagesActions } from '../../store/mail/messagesSlice';
import type { ChosenSign } from '../../store/mail/messagesState';
import { openExternalLink } from '../../store/requests/openExternalLink';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { ActionMenu } from '../common/actions/ActionMenu';
import { LinkButton } from '../common/actions/LinkButton';
import { signatureExcerpt } from '../mailAccounts/CustomSelectSign';
import { RichText } from '../richText/RichText';
import { useTabRoute } from '../shell/tabPlace';

/**
 * The selectors match class names used in the markup below, so rename them together.
 */
const Block = styled('div')(({ theme: { palette, typography } }) => ({
  flexShrink: 0,
  padding: '0 24px 8px 60px',
  '& > .text': { display: 'flex' },
  '& > .signed': { ...typography.caption, color: palette.text.secondary, '& > div': { lineHeight: '16px' } },
  '& > .choice': { marginLeft: -8 },
}));

/** Mail signature of the letter. The user can change it for this letter, or choose another one of the account. */
export function SignatureBlock({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const draft = useAppSelector(({ messages }) => messages.messageDrafts[index]);
  // Undefined until the user edits the signature or picks one for this letter.
  const chosen = useAppSelector(({ messages }) => messages.choosedSign[index]);
  // Falls back to id 0 while there is no draft. The account may be undefined, so later uses of it
  // allow for that.
  const account = useAppSelector((state) => selectAccount(state, draft?.message.profileId ?? 0));
  // The button that the menu hangs from; null closes the menu. It also controls the excerpts next
  // to the names, which are computed only while the menu is open.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // The first edit spreads this value into the new choice, so the account's signature is copied to
  // the letter with the new `html` and `isTextSeen: true`. The account itself is not changed.
  const signature = chosen ?? signatureOf(account);
  // Without a signature nothing is shown, not even the button for the menu. This return has to
  // follow the hooks above.
  if (!draft || !signature) return null;
  const signatures = account?.mailAccountSignParams ?? [];
  // An empty `html` skips the lookup, so no certificate lines appear under an empty signature. If
  // a certificate is found and `isOfProgram` accepts the text, the editor is left out and only the
  // certificate block remains.
  const certificate = signature.html ? namedCertificate(draft, account) : undefined;
  // Stores the whole choice for this letter, so callers must pass a complete `ChosenSign` and not
  // just the changed fields.
  const choose = (params: ChosenSign) => dispatch(messagesActions.changeChoosedSign({ index, params }));
  return (
    <Block>
      {!(certificate && isOfProgram(signature.html)) && (
        <div className="text">
          <RichText
            editorKey={signatureEditor(index)}
            label="Подпись письма"
            html={signature.html}
            isOwn={signature.isTextSeen}
            onChange={({ html }) => choose({ ...signature, html, isTextSeen: true })}
          />
        </div>
      )}
      {certificate && (
        <div className="signed">
          <div>
            {SIGNED_FOOTER_PREFIX}
            <LinkButton
              sx={{ font: 'inherit', letterSpacing: 'inherit' }}
              onClick={() => openExternalLink(PRODUCT_PAGE)}
            >
              {PRODUCT_NAME}
            </LinkButton>
          </div>
          {certificateLines(certificate).map((line) => (
            <div key={line}>{line}</div>
          ))}
        </div>
      )}
      {signatures.length > 1 && (
        <Button
          className="choice"
          variant="text"
          size="small"
          endIcon={<ChevronDown size={16} />}
          aria-haspopup="menu"
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
        >
          Подпись
        </Button>
      )}
      <ActionMenu
        anchor={anchor}
        close={() => setAnchor(null)}
        list={[
          ...signatures.map((one) => ({
            text: one.name,
            note: anchor ? signatureExcerpt(one.signTextHtml) : undefined,
            // Replaces the current choice completely, including any text that the user has edited
            // in this letter.
            action: () => choose(toChosenSign(one)),
          })),
          {
            text: 'Настроить подписи',
            beginsGroup: true,
            // Does nothing without an account. The current route is passed as the parent of the
            // settings tab.
            action: () =>
              account &&
              dispatch(
                editMailAccount(account, {
                  label: 'Редактирование подписи',
                  parentRoute: route,
                  index: AccountPage.signatures,
                }),
              ),
          },
        ]}
      />
    </Block>
  );
}
