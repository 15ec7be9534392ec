/*
 * Edits the size limit and log level of the journal as a form over the stored settings. The store
 * supplies the base values, `edited` holds what the user has entered, and the two are merged for
 * display. When the result differs from the store, the button row slides in at the bottom. Saving
 * goes through `useSavedForm`, which receives a check and a save function; cancelling empties
 * `edited`.
 */
import Box from '@mui/material/Box';
import FormHelperText from '@mui/material/FormHelperText';
import MenuItem from '@mui/material/MenuItem';
import OutlinedInput from '@mui/material/OutlinedInput';
import Select from '@mui/material/Select';
import Slide from '@mui/material/Slide';
import { styled } from '@mui/material/styles';
import { useId, useState } from 'react';
import { saveJournalSettings } from '../../store/journal/journalSettings';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { JournalLevel } from '../../types/journal';
import { DialogButtonRow } from '../common/dialogs/DialogButtonRow';
import { FieldError } from '../common/fields/FieldError';
import { SettingWrapper } from '../common/fields/SettingWrapper';
import { useSavedForm } from '../common/fields/useSavedForm';
import { JournalFileFacts } from './JournalFileFacts';
import { journalSizeError } from './journalSizeError';
import { SettingsPage } from './SettingsPage';

const SLIDE_MS = 300;
/**
 * Shared by the rows of this page and the file facts above them, so that both label columns have
 * the same width.
 */
const LABEL_WIDTH = 232;

const Row = styled('div')(({ theme: { palette } }) => ({
  display: 'grid',
  gridTemplateColumns: `${LABEL_WIDTH}px 120px 120px`,
  alignItems: 'center',
  color: palette.text.secondary,
}));

/**
 * The size is kept as typed text, because an empty or half-typed field has no valid number. It
 * becomes a number in `check`.
 */
interface JournalForm {
  readonly maxsize: string;
  readonly level: JournalLevel;
}

/** Settings for the maximum size and the log level of the journal. */
export function JournalSettingsPage() {
  const dispatch = useAppDispatch();
  const { maxsize, level } = useAppSelector(({ logJournal }) => logJournal.journalSettings);
  const id = useId();
  const stored: JournalForm = { maxsize: String(maxsize), level };
  // A field that is absent here follows the store, even if the store changes while the page is
  // open.
  const [edited, setEdited] = useState<Partial<JournalForm>>({});
  const [error, setError] = useState<string>();
  const values = { ...stored, ...edited };
  // Compares values instead of looking for keys in `edited`: with 512 stored, typing 5120 and then
  // deleting the 0 hides the buttons again.
  const isEdited = values.maxsize !== stored.maxsize || values.level !== stored.level;

  const { form, button } = useSavedForm({
    check: () => {
      const fault = journalSizeError(values.maxsize);
      setError(fault);
      if (fault) return undefined;
      const size = Number(values.maxsize);
      // "0512" passes the check but would still differ from the stored "512" after saving, which
      // would keep the button row open. Writing the number back as text makes them equal.
      setEdited({ ...edited, maxsize: String(size) });
      return { maxsize: size, level: values.level };
    },
    save: (settings) => dispatch(saveJournalSettings(settings)),
  });

  return (
    <>
      <SettingsPage>
        <Box
          component="form"
          {...form}
          aria-label="Параметры журнала событий"
          sx={{ display: 'flex', flexDirection: 'column', gap: 4 }}
        >
          <JournalFileFacts labelWidth={LABEL_WIDTH} />
          <SettingWrapper title="Размер">
            <Row>
              <label htmlFor={`${id}size`}>Максимальный размер журнала:</label>
              <OutlinedInput
                id={`${id}size`}
                error={error !== undefined}
                slotProps={{ input: { inputMode: 'numeric', 'aria-describedby': `${id}error` } }}
                value={values.maxsize}
                onChange={({ target }) => {
                  setEdited({ ...edited, maxsize: target.value });
                  // The old message may not fit the new text, so it goes while the user types.
                  // Leaving the field checks the size again.
                  setError(undefined);
                }}
                onBlur={() => setError(journalSizeError(values.maxsize))}
              />
              <span>&nbsp; КБ</span>
              <FormHelperText error id={`${id}error`} role="alert" sx={{ gridColumn: '2 / -1' }}>
                {error && <FieldError text={error} />}
              </FormHelperText>
            </Row>
          </SettingWrapper>
          <SettingWrapper title="Логирование">
            <Row>
              <span id={`${id}level`}>Уровни логирования</span>
              <Select
                labelId={`${id}level`}
                value={values.level}
                sx={{ gridColumn: '2 / -1' }}
                onChange={({ target }) => setEdited({ ...edited, level: target.value })}
              >
                <MenuItem value="info">Информация</MenuItem>
                <MenuItem value="error">Ошибка</MenuItem>
              </Select>
            </Row>
          </SettingWrapper>
        </Box>
      </SettingsPage>
      <Slide direction="up" in={isEdited} timeout={SLIDE_MS} mountOnEnter unmountOnExit>
        <div>
          <DialogButtonRow
            cancelAction={() => {
              // Without edits, the fields show the stored values again. The error is separate
              // state and would otherwise remain beside the restored size.
              setEdited({});
              setError(undefined);
            }}
            {...button}
          />
        </div>
      </Slide>
    </>
  );
}
