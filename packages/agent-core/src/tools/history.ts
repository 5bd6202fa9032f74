/*
 * Declares the arguments for reading and stepping through the edit history, and for two read-only
 * checks, of export readiness and of clip properties. getEditHistory supplies the entryId that
 * undoEdit and redoEdit take, so it has to be called before either.
 */
import { z } from 'zod'
import { idsSchema } from '../fields'
import { historyEditSchema } from '../operations/timeline'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { noArguments } from './shared-fields'

export const getEditHistory = {
  title: 'Read edit history',
  effect: 'read',
  description: prose(`
    Lists the recent undo and redo entries, the next one first, each with its entryId and whether you or the
    person made it.`),
  schema: z.strictObject({ limit: z.int().min(1).max(20).default(10) }),
} satisfies ToolRecord

/**
 * Shares historyEditSchema with redoEdit, so a change to that schema alters both tools. Naming the
 * entry ties the call to the history that the agent has read, not to whatever edit happens to be
 * last.
 */
export const undoEdit = {
  title: 'Undo edit',
  effect: 'edit',
  description: prose(`
    Undoes the next undo entry of get_edit_history, named by its entryId. It never skips a newer edit that
    the person made by hand.`),
  schema: historyEditSchema,
} satisfies ToolRecord

export const redoEdit = {
  title: 'Redo edit',
  effect: 'edit',
  description: 'Redoes the next redo entry of get_edit_history, named by its entryId.',
  schema: historyEditSchema,
} satisfies ToolRecord

export const inspectExport = {
  title: 'Check export readiness',
  effect: 'read',
  description: "Checks the export range, missing media and the device's encoder support before an export.",
  schema: noArguments,
} satisfies ToolRecord

export const inspectClips = {
  title: 'Inspect clips',
  effect: 'read',
  description: 'Reads exact properties of clips: source timing, speed, transform, audio and captions.',
  schema: z.strictObject({ itemIds: idsSchema }),
} satisfies ToolRecord
