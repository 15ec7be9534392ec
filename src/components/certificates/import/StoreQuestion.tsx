import FormControlLabel from '@mui/material/FormControlLabel';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import { useState } from 'react';
import type { ImportQuestion } from '../../../store/certificates/certificatesState';
import type { ImportAnswer } from '../../../store/certificates/importCertificate';
import { nameOfStore } from './storeNames';

/** Sections that show something else than certificates. */
const NO_STORES = ['CRL', 'Request', 'KEYS'];

interface StoreQuestionProps {
  readonly question: Extract<ImportQuestion, { about: 'store' }>;
  readonly form: string;
  readonly answer: (answer: ImportAnswer) => void;
}

export function StoreQuestion({ question, form, answer }: StoreQuestionProps) {
  const { bestStore, isFromService } = question;
  const asked = NO_STORES.includes(question.store) ? undefined : question.store;
  // Anywhere else an authority that signs itself has no effect. Of a web service nobody is to trust one by mistake.
  const isRoot = bestStore === 'ROOT' && !isFromService;
  const [store, setStore] = useState(isRoot ? bestStore : (asked ?? bestStore));
  return (
    <form
      id={form}
      onSubmit={(event) => {
        event.preventDefault();
        answer({ store, getBestStore: false });
      }}
    >
      Выберите хранилище для сертификата
      <RadioGroup
        value={store}
        onChange={(_, value) => setStore(value)}
        aria-label="Хранилище"
        sx={{ mt: 1 }}
      >
        {asked && (
          <FormControlLabel
            value={asked}
            control={<Radio />}
            label={
              isFromService
                ? `Поместить сертификат в хранилище "${nameOfStore('AddressBook')}"`
                : 'Поместить сертификат в текущее хранилище'
            }
          />
        )}
        <FormControlLabel
          value={bestStore}
          control={<Radio />}
          label={`Поместить в рекомендуемое хранилище "${nameOfStore(bestStore)}"`}
        />
      </RadioGroup>
    </form>
  );
}
