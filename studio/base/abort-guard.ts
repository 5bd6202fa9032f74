/** What a long job checks after each wait. */
export interface EditGuard {
  signal: AbortSignal
  /** Throws once the account, workspace or project that the job was made for is gone. */
  assertCurrent(): void
}
