export { addWidgetWithPicture } from './addWidgetWithPicture';
export { addPicture, openPdf, savePdf, type OpenPdf } from './openPdf';
export { visiblePage } from './visiblePage';
