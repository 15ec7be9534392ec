import { styled } from '@mui/material/styles';
import { FormPage } from '../common/fields/FormPage';

/** Page with the settings of a mail account. Its `FormSection`s are wider than in other forms, because server names are long. */
export const SettingsPage = styled(FormPage)({
  borderTop: 0,
  '& section': { gridTemplateColumns: '220px minmax(0, 1fr)' },
  '& section > .fields': { maxWidth: 900 },
});
