/*
 * Gathers the long walks through folders in one table, whose keys name the walk that a question to
 * the worker asks for and whose types describe question and answer.
 */
import { measureFolders, searchFiles } from './file-search'
import { removeLeftovers } from './leftovers'
import { findMediaWithTranscript, lookForSources, readMediaRecords } from './stored-media'

/** What goes through thousands of folders. */
export const folderWalks = {
  findMediaWithTranscript,
  lookForSources,
  measureFolders,
  readMediaRecords,
  removeLeftovers,
  searchFiles,
}

export type FolderWalks = typeof folderWalks

export interface WalkQuestion {
  walk: keyof FolderWalks
  request: unknown
}

export type WalkAnswer = { result: unknown } | { error: unknown }
