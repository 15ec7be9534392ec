import { documentsSlice } from '../../store/documents/documentsSlice';
import { readSignProfiles } from '../../store/signProfiles/signProfileRequests';
import { signProfilesSlice } from '../../store/signProfiles/signProfilesSlice';
import type { AppThunk } from '../../store/state';
import { tellFailure } from '../../store/user/tellFailure';
import type { Area } from '../shell/area';

const start = (): AppThunk => (dispatch) => {
  dispatch(readSignProfiles()).catch((error: unknown) => dispatch(tellFailure('/documents', error)));
};

const documents: Area = { slices: [documentsSlice, signProfilesSlice], start };
export default documents;
