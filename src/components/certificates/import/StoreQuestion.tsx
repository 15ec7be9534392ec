import Box from '@mui/material/Box';
import FormControlLabel from '@mui/material/FormControlLabel';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import { useState } from 'react';
import { certificateInWords } from '../../../shared/certificates/certificateNames';
import type { ImportQuestion } from '../../../store/certificates/certificatesState';
import { type ImportAnswer, SECTIONS_WITHOUT_STORE } from '../../../store/certificates/importCertificate';
import { nameOfStore } from '../../../shared/certificates/nameOfStore';

interface StoreQuestionProps {
  readonly question: Extract<ImportQuestion, { about: 'store' }>;
  readonly form: string;
  readonly answer: (answer: ImportAnswer) => void;
}

export function StoreQuestion({ question, form, answer }: StoreQuestionProps) {
  const { bestStore, isFromService, certificate } = question;
  const asked = SECTIONS_WITHOUT_STORE.includes(question.store) ? undefined : question.store;
  // Preselects the recommended store, because personal and CA certificates work only there. `question.store` is preselected
  // instead for self-signed certificates, which only the user may place among the trusted CAs, and for CAs from a web service.
  const isSafe = bestStore === 'MY' ? !certificate.isSelfSigned : bestStore === 'CA' && !isFromService;
  const proposed = isSafe ? bestStore : (asked ?? bestStore);
  // The dialog may still be fading away when the next question comes, so the choice is stored with its question.
  const [choice, setChoice] = useState({ question, store: proposed });
  const store = choice.question === question ? choice.store : proposed;
  return (
    <form
      id={form}
      onSubmit={(event) => {
        event.preventDefault();
        answer({ store, getBestStore: false });
      }}
    >
      Выберите хранилище для сертификата {certificateInWords(certificate)}
      {asked === 'MyAll' && bestStore === 'AddressBook' && (
        <Box sx={{ mt: 1 }}>На этом компьютере нет его закрытого ключа, подписать им не получится.</Box>
      )}
      <RadioGroup
        value={store}
        onChange={(_, value) => setChoice({ question, store: value })}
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
