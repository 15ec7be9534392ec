import Box from '@mui/material/Box';
import FormHelperText from '@mui/material/FormHelperText';
import MenuItem from '@mui/material/MenuItem';
import OutlinedInput from '@mui/material/OutlinedInput';
import Select from '@mui/material/Select';
import Slide from '@mui/material/Slide';
import { styled } from '@mui/material/styles';
import { useId } from 'react';
import { Controller, useForm } from 'react-hook-form';
import { saveJournalSettings } from '../../store/journal/journalSettings';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { JournalLevel } from '../../types/journal';
import { DialogButtonRow } from '../common/DialogButtonRow';
import { FieldError } from '../common/FieldError';
import { SettingWrapper } from '../common/SettingWrapper';
import { JournalFileFacts } from './JournalFileFacts';
import { journalSizeError } from './journalSizeError';
import { SettingsPage } from './SettingsPage';

const SLIDE_MS = 300;
const LABEL_WIDTH = 232;

const Row = styled('div')(({ theme: { palette } }) => ({
  display: 'grid',
  gridTemplateColumns: `${LABEL_WIDTH}px 120px 120px`,
  alignItems: 'center',
  color: palette.text.secondary,
}));

interface JournalForm {
  readonly maxsize: string;
  readonly level: JournalLevel;
}

/** How large the journal may grow and what goes into it. */
export function JournalSettingsPage() {
  const dispatch = useAppDispatch();
  const { maxsize, level } = useAppSelector(({ logJournal }) => logJournal.journalSettings);
  const { register, control, handleSubmit, reset, clearErrors, formState } = useForm<JournalForm>({
    values: { maxsize: String(maxsize), level },
    mode: 'onBlur',
    reValidateMode: 'onBlur',
  });
  const error = formState.errors.maxsize?.message;
  const id = useId();
  const save = handleSubmit((form) =>
    dispatch(saveJournalSettings({ ...form, maxsize: Number(form.maxsize) })),
  );

  return (
    <>
      <SettingsPage>
        <Box
          component="form"
          id={id}
          aria-label="Параметры журнала событий"
          onSubmit={(event) => void save(event)}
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
                {...register('maxsize', {
                  validate: journalSizeError,
                  onChange: () => clearErrors('maxsize'),
                })}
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
              <Controller
                name="level"
                control={control}
                render={({ field }) => (
                  <Select {...field} labelId={`${id}level`} sx={{ gridColumn: '2 / -1' }}>
                    <MenuItem value="info">Информация</MenuItem>
                    <MenuItem value="error">Ошибка</MenuItem>
                  </Select>
                )}
              />
            </Row>
          </SettingWrapper>
        </Box>
      </SettingsPage>
      <Slide direction="up" in={formState.isDirty} timeout={SLIDE_MS} mountOnEnter unmountOnExit>
        <div>
          <DialogButtonRow cancelAction={() => reset()} form={id} />
        </div>
      </Slide>
    </>
  );
}
