/*
 * Chooses the pages that get the stamp. The selection and the parsed numbers live in the store, in
 * `pdfArbitraryArea`, while the typed text is kept here. Both the choice and the text field go
 * through `save`, which updates the text, parses it and dispatches the result, so the two do not
 * drift apart during editing.
 */
import FormControl from '@mui/material/FormControl';
import FormHelperText from '@mui/material/FormHelperText';
import InputAdornment from '@mui/material/InputAdornment';
import OutlinedInput from '@mui/material/OutlinedInput';
import { useId, useState } from 'react';
import { pageNumbersArrayToString, pageNumbersStringToArray } from '../../../shared/files/pageNumbers';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { PagesSelection } from '../../../types/pdfStamp';
import { FieldError } from '../../common/fields/FieldError';
import { InfoHint } from '../../common/fields/InfoHint';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { useStamp } from './useStamp';

const CHOICES = { all: 'Все', some: 'Некоторые', last: 'Последняя' } as const;

export function StampPagesSelector() {
  const dispatch = useAppDispatch();
  const { fullRoute, area, change } = useStamp();
  // This is a different record from the one `useStamp` reads: the selection comes from here, and
  // the remembered `pageNumber` from the stamp's own area.
  const {
    pdfMarkedArea = { type: 'arbitrary' },
    pagesSelection = 'all',
    pageNumbers = [],
  } = useAppSelector(({ documents }) => documents.pdfArbitraryArea[fullRoute]) ?? {};
  // The numbers are turned into text once, on mount. Formatting them again on each key press would
  // rewrite unfinished input such as "1-" under the user's hands.
  const [text, setText] = useState(() => pageNumbersArrayToString(pageNumbers));

  const id = useId();
  // Judges the parsed numbers and not the text, so text that yields no page also shows the error.
  const isEmpty = pageNumbers.length === 0;

  const save = (selection: PagesSelection, pages: string): void => {
    setText(pages);
    const numbers = pageNumbersStringToArray(pages);
    dispatch(
      documentsActions.setPdfMarkedArea({
        fullRoute,
        area: pdfMarkedArea,
        pagesSelection: selection,
        pageNumbers: numbers,
      }),
    );
    // Remembers the first page. If the user chooses "all" and then "some" again, the field starts with it.
    if (selection === 'some') change({ area: { ...area, pageNumber: numbers[0] } });
  };

  return (
    <>
      <ChoiceField
        label="Страницы"
        value={pagesSelection}
        choices={CHOICES}
        onChange={(selection) =>
          save(selection, selection === 'some' ? String(area.pageNumber ?? pageNumbers[0] ?? '') : '')
        }
      />
      {pagesSelection === 'some' && (
        <FormControl error={isEmpty}>
          <OutlinedInput
            value={text}
            slotProps={{ input: { 'aria-label': 'Номера страниц', 'aria-describedby': `${id}error` } }}
            endAdornment={
              <InputAdornment position="end">
                <InfoHint about text="Пример заполнения: 1-5, 8, 11-13" />
              </InputAdornment>
            }
            onChange={({ target: { value } }) => {
              // Checks only the beginning: the text may be cleared or must start with a digit,
              // after optional spaces and a sign. "1-5, 8" passes, "a1" is ignored. What follows
              // the first digit is left to the parser, so that ranges and lists can be typed step
              // by step.
              if (!value || /^\s*[+-]?\d/.test(value)) save('some', value);
            }}
          />
          <FormHelperText id={`${id}error`} role="alert">
            {isEmpty && <FieldError text="Укажите номера страниц" />}
          </FormHelperText>
        </FormControl>
      )}
    </>
  );
}
