/*
 * Draws the about page: the version and two contact links at the top, then folding sections for
 * system information, the crypto provider and extra options. On mount it dispatches the loading of
 * the system information, and it reads the provider's data from `user.aboutInfo` in the store. The
 * system information card reads its own part of the same state, so nothing is passed to it here.
 */
import Box from '@mui/material/Box';
import Link from '@mui/material/Link';
import Typography from '@mui/material/Typography';
import { useEffect } from 'react';
import { APP_VERSION, INFORMATION_MAIL, PRODUCT_PAGE } from '../../constants/build';
import { openExternalLink } from '../../store/requests/openExternalLink';
import { followMailLink } from '../../store/mail/drafts/beginLetter';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { loadSystemInformation } from '../../store/user/loadSystemInformation';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import { Facts } from '../common/panels/Facts';
import { FoldingSection } from '../common/panels/FoldingSection';
import { Logo } from '../shell/Logo';
import { AdvancedCryptoOptions } from './AdvancedCryptoOptions';
import { useTabRoute } from '../shell/tabPlace';
import { SettingsPage } from './SettingsPage';
import { SystemInfoCard } from './SystemInfoCard';

/**
 * Drawn as a button because there is no `href`: a click only runs `open`, and the caller decides
 * how the address is handled.
 */
const Address = ({ text, open }: { readonly text: string; readonly open: () => void }) => (
  <Link component="button" variant="body2" onClick={open}>
    {text}
  </Link>
);

/** Shows the program's version, system information, the crypto provider and its options. */
export function AboutScreen() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { isCspAvailable, cspVersion, cspVersionPKZI, cspSecurityLvl } = useAppSelector(
    ({ user }) => user.aboutInfo.providerInfo,
  );
  // Values "5", "1" and "A" give "5.1 A". The text serves both as the note of the section and in
  // its version row, but the note is left out when the provider is unavailable.
  const providerVersionText = `${cspVersion}.${cspVersionPKZI} ${cspSecurityLvl}`;

  // `dispatch` stays the same for one store, so this runs on mount and not on each render. `void`
  // drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => {
    void dispatch(withFailureNotice('global', () => dispatch(loadSystemInformation())));
  }, [dispatch]);

  return (
    <SettingsPage>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, mb: 2 }}>
        <Box sx={{ display: 'flex', color: 'primary.main' }}>
          <Logo size={40} />
        </Box>
        <Typography component="h2" variant="h6" sx={{ flex: 1 }}>
          Кворвекс ГОСТ {APP_VERSION}
        </Typography>
        <Box sx={{ display: 'flex', flexDirection: 'column', alignItems: 'flex-end', gap: 0.5 }}>
          <Address text={PRODUCT_PAGE} open={() => openExternalLink(PRODUCT_PAGE)} />
          <Address
            text={INFORMATION_MAIL}
            open={() => dispatch(followMailLink(route, `mailto:${INFORMATION_MAIL}`))}
          />
        </Box>
      </Box>
      <FoldingSection title="Сведения о системе">
        <SystemInfoCard />
      </FoldingSection>
      <FoldingSection
        title="Криптопровайдер Кворвекс"
        note={isCspAvailable ? providerVersionText : undefined}
        disabled={!isCspAvailable}
      >
        <Facts
          rows={[
            ['Продукт', 'криптопровайдер'],
            ['Версия', providerVersionText],
          ]}
        />
      </FoldingSection>
      <FoldingSection title="Дополнительные настройки">
        <AdvancedCryptoOptions />
      </FoldingSection>
    </SettingsPage>
  );
}
