import type { Provenance } from '@quobrix/desktop-bridge/toolbelt'
import type { AddressRule } from './public-addresses'

/** Of one fetched file. */
export const FETCH_MAX_BYTES = 2 * 1024 ** 3

export interface FetchOptions {
  url: string
  /** The folder to save into. */
  out: string
  audioOnly?: boolean
  /** Of the video, px; 1080 unless given. */
  maxHeight?: number
  signal?: AbortSignal
  /** The path of a tool, where there is one. */
  executable(name: string): Promise<string | undefined>
  /** For the record of where the file comes from. */
  downloaderVersion(): Promise<string>
  isAllowed?: AddressRule
}

export interface FetchedMedia {
  file: string
  provenance: Provenance
}
