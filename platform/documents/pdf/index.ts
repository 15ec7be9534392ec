export { addWidgetWithPicture } from './addWidgetWithPicture';
export { addPicture, openPdf } from './openPdf';
export { savePdf } from './savePdf';
export { visiblePage } from './visiblePage';
