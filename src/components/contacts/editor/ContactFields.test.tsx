// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { theme } from '../../theme/theme';
import { ContactFields } from './ContactFields';
import { type ContactForm, formOf } from './contactForm';

it('gives the focus to the field for another address when it is added, but to none when the form opens', () => {
  // `ContactFields` keeps no values itself, so this wrapper holds them and applies each change;
  // otherwise the added field would never appear.
  const Form = () => {
    const [values, setValues] = useState<ContactForm>({ ...formOf({}), emailArr: ['a@x.ru', 'b@x.ru'] });
    return (
      <ContactFields
        {...{ values, errors: {}, isNew: false }}
        change={(changes) => setValues({ ...values, ...changes })}
      />
    );
  };
  render(<Form />, { wrapper: ({ children }) => <ThemeProvider theme={theme}>{children}</ThemeProvider> });
  // The document body is the active element when nothing has the focus.
  expect(document.activeElement).toBe(document.body);
  // The form starts with two addresses, so the added field is the third.
  fireEvent.click(screen.getByRole('button', { name: 'E-mail: добавить' }));
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'E-mail 3' }));
});
