import Typography from '@mui/material/Typography';
import { causeInWords } from '../../../shared/text/causeInWords';
import type { Notice } from '../../../store/user/userState';

/** Shows the cause of a failure, unless the title already includes it. */
export function NoticeCause({ notice }: { readonly notice: Notice }) {
  const cause = causeInWords(notice);
  if (!cause || notice.isDone || notice.title?.includes(cause)) return null;
  return (
    <Typography
      variant="caption"
      component="div"
      color="textSecondary"
      sx={{ mt: 0.5, overflowWrap: 'anywhere' }}
    >
      {cause}
    </Typography>
  );
}
