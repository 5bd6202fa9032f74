/*
 * Checks the shape of a page's request before the disk is touched. The value of `op` picks the one
 * schema that must fit, and strict objects reject an unknown key instead of dropping it. Names and
 * paths are limited only in length here; whether a path stays inside its folder is decided when
 * the broker resolves it against a grant.
 */
import {
  type HandleRecordKind,
  NATIVE_CHUNK_BYTES,
  type NativeEntry,
  type NativeStorageRequest,
  type PickKind,
} from '@quobrix/desktop-bridge/native-storage'
import { z } from 'zod'

const id = z.string().max(200)
const name = z.string().max(255)
/**
 * For positions and sizes: negative, fractional and unsafe integers (above 2^53 - 1) fail.
 */
const bytes = z.int().min(0)
const kind = z.enum(['file', 'directory']) satisfies z.ZodType<NativeEntry['kind']>
const recordKind = z.enum(['workspace', 'project-folder', 'media']) satisfies z.ZodType<HandleRecordKind>
const pickKind = z.enum(['workspace', 'directory', 'file']) satisfies z.ZodType<PickKind>
const mode = z.enum(['read', 'readwrite'])

/**
 * `path` lists the names below the granted place, so an empty one means that place itself.
 */
const entry = z.strictObject({
  session: id,
  grant: id,
  path: z.array(name).max(64),
  kind,
  name,
}) satisfies z.ZodType<NativeEntry>

/**
 * `handle` belongs to one session. The broker resolves it to a real path and stores that instead,
 * so a record outlives the session.
 */
const record = z.strictObject({
  kind: recordKind,
  id,
  handle: entry,
  workspaceId: id.optional(),
  name,
  pickedAt: z.number(),
  lastSeenSize: z.number().optional(),
  lastSeenMtime: z.number().optional(),
})

const onEntry = { session: id, entry }
/**
 * Once a write is open, its requests carry only the `id` of the write, without naming an entry
 * again.
 */
const onWrite = { session: id, id }
const onRecord = { session: id, kind: recordKind, id, workspaceId: id.optional() }
/** Becomes part of an expression in the page. */
const pageKey = z.uuid()

/** What a page may ask of the disk. */
export const storageRequestSchema = z.discriminatedUnion('op', [
  z.strictObject({ op: z.literal('connect'), expectedUserId: id }),
  z.strictObject({ op: z.literal('child'), ...onEntry, name, kind, create: z.boolean() }),
  z.strictObject({ op: z.literal('list'), ...onEntry }),
  z.strictObject({ op: z.literal('remove'), ...onEntry, name, recursive: z.boolean() }),
  z.strictObject({ op: z.literal('resolve'), ...onEntry, other: entry }),
  z.strictObject({ op: z.literal('same'), ...onEntry, other: entry }),
  z.strictObject({ op: z.literal('permission'), ...onEntry, mode }),
  z.strictObject({ op: z.literal('read'), ...onEntry }),
  z.strictObject({ op: z.literal('text'), ...onEntry }),
  z.strictObject({ op: z.literal('open'), ...onEntry, key: pageKey }),
  z.strictObject({ op: z.literal('write-open'), ...onEntry, keepExistingData: z.boolean() }),
  z.strictObject({
    op: z.literal('move'),
    ...onEntry,
    parent: entry,
    name,
    basis: z.string().max(200).nullish(),
  }),
  z.strictObject({
    op: z.literal('write-chunk'),
    ...onWrite,
    position: bytes,
    data: z.instanceof(Uint8Array).refine((data) => data.byteLength <= NATIVE_CHUNK_BYTES),
  }),
  z.strictObject({ op: z.literal('write-truncate'), ...onWrite, size: bytes }),
  z.strictObject({ op: z.literal('write-close'), ...onWrite }),
  z.strictObject({ op: z.literal('write-abort'), ...onWrite }),
  z.strictObject({ op: z.literal('registry-save'), session: id, record }),
  z.strictObject({ op: z.literal('registry-get'), ...onRecord }),
  z.strictObject({ op: z.literal('registry-delete'), ...onRecord }),
  z.strictObject({ op: z.literal('registry-list'), session: id }),
  z.strictObject({ op: z.literal('workspace-forget'), session: id, workspaceId: id }),
  z.strictObject({
    op: z.literal('pick'),
    session: id,
    kind: pickKind,
    mode,
    title: z.string().max(200),
    multiple: z.boolean(),
  }),
  z.strictObject({ op: z.literal('link'), session: id, key: pageKey }),
]) satisfies z.ZodType<NativeStorageRequest>
