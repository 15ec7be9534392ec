export { addWidgetWithPicture } from './addWidgetWithPicture';
export { addPicture, openPdf, savePdf } from './openPdf';
