/*
 * Holds the stamp that a tab gets when its profile brings none: its area, look and text lines. The
 * reducers also merge these defaults under stored settings, and use the dimensions for stamps
 * without a size. The objects are shared between tabs, so changes must go into copies.
 */
import { mmToDocValue } from '../../../shared/text/format';
import type {
  PdfMarkedArea,
  StampMockupSettings,
  StampRequisite,
  StampRequisitesSettings,
} from '../../../types/pdfStamp';

const ofCertificate = { isEnabled: true, isEditable: false, isZode: true };
/**
 * Lines that start switched off and can be edited, with the given limit on the letters entered.
 */
const ofUser = (editedValueCharLimit: number) => ({
  isEnabled: false,
  isEditable: true,
  editedValueCharLimit,
});

/** Text lines of a new printed stamp. */
export const DEFAULT_STAMP_REQUISITES: readonly StampRequisite[] = [
  { title: 'Сертификат', dataKey: 'serial', ...ofCertificate },
  { title: 'Владелец', dataKey: 'subjectFriendlyName', ...ofCertificate },
  { title: 'Действителен', dataKey: 'validityTimeSpan', ...ofCertificate },
  { title: 'Должность', dataKey: 'jobPosition', ...ofUser(64) },
  { title: 'Организация', dataKey: 'organizationName', ...ofUser(64) },
  { title: 'Издатель', dataKey: 'issuerFriendlyName', ...ofUser(64) },
  { title: 'Примечание', ...ofUser(250) },
  { title: 'Описание', ...ofUser(250) },
  { title: 'Местоположение', dataKey: 'location', ...ofUser(250) },
];

export const defaultMockup: StampMockupSettings = {
  position: 'fitArea',
  addBackground: true,
  addBorders: true,
};

/**
 * Single lines are changed by their index in `central`, so their order matters.
 */
export const defaultRequisites: StampRequisitesSettings = {
  position: 'default',
  centralDisplayType: 'byZode',
  central: DEFAULT_STAMP_REQUISITES,
};

/**
 * Sizes are given in millimetres and stored in points: 62 mm become about 175.75.
 */
export const defaultStampArea: PdfMarkedArea = {
  title: 'Визуализация подписи',
  type: 'certification',
  isNewArea: true,
  isEmpty: true,
  isVisible: true,
  placementOnPage: { vertical: 'bottom', horizontal: 'left' },
  dimensionsDocument: {
    horizontalPadding: mmToDocValue(62),
    verticalPadding: mmToDocValue(50),
    width: mmToDocValue(84.35),
    height: mmToDocValue(27.68),
  },
};
