/** Who confirmed a letter, as a delivery notification or a read receipt says it. */
export interface ReportInfo {
  /** The letter that is the report. */
  readonly previewId: number;
  /** Message-ID of the letter that it reports on. */
  readonly targetMessageId: string;
  /** "Tue, 05 Mar 2024 10:00:00 GMT". */
  readonly reportDate: string;
  readonly deliveryRecipient?: string | null;
  readonly readRecipient?: string | null;
}
