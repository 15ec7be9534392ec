import { createSlice } from '@reduxjs/toolkit';
import { BUILTIN_REQUEST_TEMPLATES } from '../../../constants/requestTemplates';
import type { CertificateRequestTemplate } from '../../../types/certificates';
import { deleteTabData } from '../../deleteTabData';
import { reducerOf } from '../../reducerOf';

type Template = CertificateRequestTemplate;

export interface RequestsState {
  /** Number of the next request's tab. */
  certificateRequestTabIndex: number;
  /** Built-in templates first, then the user's. */
  certificateRequestTemplates: readonly Template[];
  /** Keyed by the key of the tab. */
  selectedCertReqTemplate: Record<string, Template>;
}

declare module '../../state' {
  interface RootState {
    readonly certificateRequest: RequestsState;
  }
}

const initialState: RequestsState = {
  certificateRequestTabIndex: 0,
  certificateRequestTemplates: BUILTIN_REQUEST_TEMPLATES.TEMPLATES.map((template) => ({
    ...template,
    DefaultTemplate: true,
  })),
  selectedCertReqTemplate: {},
};

export const requestsSlice = createSlice({
  name: 'certificateRequestSlice',
  reducerPath: 'certificateRequest',
  initialState,
  reducers: {
    /** Increments the number for the next tab, and selects the first template in the new tab. */
    changeCertificateRequestTabIndex: (state) => {
      const [first] = state.certificateRequestTemplates;
      state.selectedCertReqTemplate[state.certificateRequestTabIndex++] = first!;
    },
    addUserTemplate: reducerOf((state: RequestsState, templates: readonly Template[]) => {
      state.certificateRequestTemplates = [...state.certificateRequestTemplates, ...templates];
    }),
    removeUserTemplate: reducerOf((state: RequestsState, uid: string) => {
      state.certificateRequestTemplates = state.certificateRequestTemplates.filter(({ UID }) => UID !== uid);
    }),
    changeSelectedCertReqTemplate: reducerOf(
      (state: RequestsState, { index, CRTemplate }: { index: string; CRTemplate: Template }) => {
        state.selectedCertReqTemplate[index] = CRTemplate;
      },
    ),
  },
  extraReducers: (builder) =>
    builder.addCase(deleteTabData, (state, { payload: { route, index } }) => {
      if (route === 'certificateRequest') delete state.selectedCertReqTemplate[index];
    }),
});

export const requestsActions = requestsSlice.actions;
