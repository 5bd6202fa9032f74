import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import type { Reason } from './reason'

/** The largest piece of a file that one write request carries. */
export const NATIVE_CHUNK_BYTES = 1024 * 1024

/** The largest file that comes whole with an answer: up to there that is faster than its address. */
export const NATIVE_TEXT_BYTES = 1024 * 1024

/** What the page holds for a file or folder that the host granted. */
export interface NativeEntry {
  session: string
  grant: string
  /** Names below the granted folder. */
  path: string[]
  kind: 'file' | 'directory'
  name: string
}

/** What the person picks: the place of their projects, or a folder or files for one purpose. */
export type PickKind = 'workspace' | 'directory' | 'file'

export type HandleRecordKind = 'workspace' | 'project-folder' | 'media'

/** A picked folder or file that the studio remembers. */
export interface NativeHandleRecord {
  kind: HandleRecordKind
  id: string
  handle: NativeEntry
  workspaceId?: string
  name: string
  /** Milliseconds since the epoch. */
  pickedAt: number
  lastSeenSize?: number
  lastSeenMtime?: number
}

type EntryRequest<Op extends string, Fields = unknown> = {
  op: Op
  session: string
  entry: NativeEntry
} & Fields

type WriteRequest<Op extends string, Fields = unknown> = { op: Op; session: string; id: string } & Fields

interface HandleRecordKey {
  session: string
  kind: HandleRecordKind
  id: string
  workspaceId?: string
}

/** `connect` opens the account's session; its id goes with every other request. */
export type NativeStorageRequest =
  | { op: 'connect'; expectedUserId: string }
  | EntryRequest<'child', { name: string; kind: NativeEntry['kind']; create: boolean }>
  | EntryRequest<'list'>
  | EntryRequest<'remove', { name: string; recursive: boolean }>
  | EntryRequest<'resolve', { other: NativeEntry }>
  | EntryRequest<'same', { other: NativeEntry }>
  | EntryRequest<'permission', { mode: 'read' | 'readwrite' }>
  | EntryRequest<'read'>
  /** Answers the text of a small file, and null for a larger one. */
  | EntryRequest<'text'>
  /** Puts the file itself into the page's file field of that key, to be read from the disk piece by piece. */
  | EntryRequest<'open', { key: string }>
  | EntryRequest<'write-open', { keepExistingData: boolean }>
  /**
   * With a `basis` only while the target is still that version of the file, or still missing: else it fails with
   * `OUTDATED_FILE`. Commands can't write it meanwhile.
   */
  | EntryRequest<'move', { parent: NativeEntry; name: string; basis?: string | null }>
  | WriteRequest<'write-chunk', { position: number; data: Uint8Array }>
  | WriteRequest<'write-truncate', { size: number }>
  | WriteRequest<'write-close'>
  | WriteRequest<'write-abort'>
  | { op: 'registry-save'; session: string; record: NativeHandleRecord }
  | ({ op: 'registry-get' } & HandleRecordKey)
  | ({ op: 'registry-delete' } & HandleRecordKey)
  | { op: 'registry-list'; session: string }
  | { op: 'workspace-forget'; session: string; workspaceId: string }
  /** Answers the entries of what the person picked; none when they closed the question. */
  | {
      op: 'pick'
      session: string
      kind: PickKind
      mode: 'read' | 'readwrite'
      title: string
      multiple: boolean
    }
  /** For files that the page was given, as by a drop, and keeps under the key: an entry each, or null without a path. */
  | { op: 'link'; session: string; key: string }

/** Answers `read`. The address serves byte ranges. */
export interface NativeFileAddress {
  url: string
  lastModified: number
  size: number
  /** Another one after each write of the file. */
  version: string
}

/** The name of the error that says that somebody else has written a file meanwhile. */
export const OUTDATED_FILE = 'OutdatedFileError'

/**
 * Where page and shell hand each other files, by keys of the page: a file field that the shell fills, or files whose
 * paths it tells. The value is the name of a global of the page.
 */
export const PAGE_FILES = 'quobrixFiles'

/** The error of a failed request; the page raises it again under that name. */
export interface NativeStorageFailure extends Reason {
  name: string
}

export interface AccountOwner {
  userId: string
  realm: string
  /** As `accountKey` gives it. */
  key: string
}

/** Marks the folder that holds the workspaces of all accounts. The browser build writes no host. */
export interface AccountContainerManifest {
  kind: 'quobrix-studio-account-container'
  version: 1
  host?: 'desktop'
}

/** Marks the root of an account's workspace. The browser build writes no host. */
export interface PersonalWorkspaceManifest {
  kind: 'quobrix-studio-personal-workspace'
  version: 1
  schemaVersion: '2.0'
  host?: 'desktop'
  workspaceId: string
  name: string
  owner: AccountOwner
  /** Milliseconds since the epoch. */
  createdAt: number
}

/** Names the account's workspace folder and every agent scope: 64 hexadecimal digits. */
export async function accountKey(realm: string, userId: string): Promise<string> {
  const text = JSON.stringify(['quobrix-account-v1', realm, userId])
  return hashBytes(new TextEncoder().encode(text))
}
