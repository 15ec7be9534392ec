import { styled } from '@mui/material/styles';
import { FormPage } from '../common/fields/FormPage';

/** A page of `FormSection`s about a mail account: names and servers need more room than other forms have. */
export const SettingsPage = styled(FormPage)({
  borderTop: 0,
  '& section': { gridTemplateColumns: '220px minmax(0, 1fr)' },
  '& section > .fields': { maxWidth: 900 },
});
