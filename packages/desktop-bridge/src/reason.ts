/**
 * Why something failed, or what a run does, as stores and files keep it, and as page, workers and hosts tell each other.
 * People read the text of the key; logs, agents and the terminal the English message. What has no key is a fault that
 * nobody foresaw, or said in an agent's own words.
 */
export interface Reason {
  message: string
  key?: string
  /** What fills the placeholders of the text. */
  values?: Readonly<Record<string, string | number | Reason>>
}
