/** Contents of a delivery notification or read receipt. */
export interface ReportInfo {
  /** Id of the letter that contains the report. */
  readonly previewId: number;
  /** Message-ID of the delivered or read letter. */
  readonly targetMessageId: string;
  /** "Tue, 05 Mar 2024 10:00:00 GMT". */
  readonly reportDate: string;
  readonly deliveryRecipient?: string | null;
  readonly readRecipient?: string | null;
}
