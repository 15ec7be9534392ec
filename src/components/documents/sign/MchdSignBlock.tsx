/*
 * Shows a link for choosing a power of attorney or, once there is one, a chip with a card for its
 * signatures, printing and editing. The document and its signatures are read from the settings of
 * the current tab. Fresh verdicts live in local state and are only displayed: printing receives
 * the signatures as the tab stores them. Choosing and editing open the same panel.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Chip from '@mui/material/Chip';
import { Pencil, Printer, ScrollText, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { completeAttorney } from '../../../store/documents/completeAttorney';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { settleAttorneySign } from '../../../store/documents/powerOfAttorney';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { InfoHint } from '../../common/fields/InfoHint';
import { LightTooltip } from '../../common/text/LightTooltip';
import { LinkButton } from '../../common/actions/LinkButton';
import { printAttorney } from '../../printing/printFileReport';
import { useTabRoute } from '../../shell/tabPlace';
import { AttorneySign } from '../../signProfiles/powerOfAttorney/AttorneySign';

const HINT = 'Укажите путь к\u00a0машиночитаемой доверенности для добавления к пакету документов';

type Signs = readonly DocumentFileEntry[];
/**
 * One shared array, because the list is a dependency of the effect in `useSignsNow`. A new `[]` in
 * each render would start the effect again each time, and its `setFound` would cause the next
 * render, without end.
 */
const NO_SIGNS: Signs = [];

/**
 * Returns the signatures of the power of attorney with their current verdicts. The tab itself stores the verdicts that the user
 * saw and accepted when choosing the signatures.
 */
function useSignsNow(path: string | undefined, chosen: Signs): Signs {
  const storesChangedAt = useAppSelector(({ certificate }) => certificate.storesChangedAt);
  // Keeps the result together with the list it was computed from, so that the hook can tell
  // whether it still applies.
  const [found, setFound] = useState<{ readonly of: Signs; readonly now: Signs }>();
  useEffect(() => {
    // Without a path, or while the counter is 0, nothing is checked again and the stored verdicts
    // are returned.
    if (!path || storesChangedAt === 0) return;
    // Belongs to this run of the effect alone. The cleanup clears it when a dependency changes or
    // the block unmounts, so a slow earlier check cannot overwrite the result of a later one.
    let isWanted = true;
    // The signatures are checked in parallel, yet `Promise.all` keeps their order, so the card
    // lists them as they were chosen.
    void Promise.all(chosen.map((sign) => settleAttorneySign(path, sign))).then((now) => {
      if (isWanted) setFound({ of: chosen, now });
    });
    return () => {
      isWanted = false;
    };
  }, [path, chosen, storesChangedAt]);
  // Compares by identity. If list A was checked and the user then chooses B, the stored verdicts
  // of B are shown until its own check ends. If only the certificate stores change, the previous
  // result stays visible meanwhile, without flicker.
  return found?.of === chosen ? found.now : chosen;
}

/** The power of attorney that is added to the signed files. */
export function MchdSignBlock() {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const { MCHD, MCHDSigns = NO_SIGNS } =
    useAppSelector(({ documents }) => documents.processProps[fullRoute]) ?? {};
  const signsNow = useSignsNow(MCHD?.fileInfo.path, MCHDSigns);
  // Runs on mount and again whenever the tab or the `MCHD` object changes, including when the
  // document is removed.
  useEffect(() => {
    void dispatch(completeAttorney(fullRoute));
  }, [dispatch, fullRoute, MCHD]);
  const edit = (): void => void dispatch(documentsActions.setShowMCHDPanel());

  // This return has to stay below the hooks, since React needs the same hooks in every render.
  if (!MCHD) {
    return (
      <>
        <LinkButton onClick={edit}>Выбрать доверенность</LinkButton>
        <InfoHint text={HINT} />
      </>
    );
  }
  return (
    <LightTooltip
      placement="bottom-end"
      title={
        <Box sx={{ typography: 'body2' }}>
          <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, typography: 'subtitle2' }}>
            <ScrollText size={20} aria-hidden />
            Доверенность
          </Box>
          {MCHDSigns.length > 0 && (
            <>
              <Box sx={{ mt: 2, typography: 'overline' }}>ПОДПИСИ</Box>
              <Box sx={{ maxHeight: 220, overflow: 'hidden auto' }}>
                {signsNow.map((sign) => (
                  <AttorneySign key={sign.id} sign={sign} />
                ))}
              </Box>
            </>
          )}
          <Box sx={{ display: 'flex', gap: 1, mt: 1, ml: -1 }}>
            <Button
              variant="text"
              startIcon={<Printer size={18} />}
              onClick={() => void dispatch(printAttorney(fullRoute, MCHD, MCHDSigns))}
            >
              Распечатать
            </Button>
            <Button variant="text" startIcon={<Pencil size={18} />} onClick={edit}>
              Редактировать
            </Button>
          </Box>
        </Box>
      }
    >
      <Chip
        variant="outlined"
        // Disables the usual tooltip for texts that do not fit, because `LightTooltip` shows the whole name.
        data-tip=""
        icon={<ScrollText size={20} />}
        label={<EllipsisFileName name={MCHD.fileInfo.name} />}
        // Limits the width, because the end of a `FormRow` never shrinks: a long file name would leave no room for the signer.
        sx={{ maxWidth: 320 }}
        deleteIcon={
          <X size={16} role="button" aria-label="Удалить доверенность" data-tip="Удалить доверенность" />
        }
        onDelete={() => {
          // The document and its signatures are separate fields of the tab, so each gets an action
          // of its own, sent without a value.
          dispatch(documentsActions.setMCHDFile({ fullRoute }));
          dispatch(documentsActions.setMCHDSigns({ fullRoute }));
        }}
      />
    </LightTooltip>
  );
}
