export interface PcScanCalls {
  'GET /widgets/pc-scan/status': () => {
    state: string;
    mode: string;
    filesScanned?: number;
    findingsCount?: number;
    /** A date; missing before the first scan. */
    finishedAt?: string;
  };
}
