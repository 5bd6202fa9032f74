/*
 * Defines the Zod schemas for requests that create, save, update, probe and edit projects. Strict
 * objects refuse unknown keys, and attached checks add the rules that span several fields.
 * Requests that write to an existing project share one rule about revisions, while lifecycle edits
 * also have their operations walked in order, so that references point only backwards. Checks
 * report by adding issues to the context they are given.
 */
import { colorSchema, keyedRecord, matteColorSchema } from '@quobrix/agent-core/fields'
import { z } from 'zod'
import type { Project, ProjectMetadata } from '@/document/records'
import { checkCanvas } from '@/document/values/canvas-rules'
import {
  editOpIssues,
  editOpSchema,
  hasOneProject,
  projectChoice,
  REFERENCE_FIELDS,
  refuse,
} from './contract'
import { PORTABLE_ID } from './lifecycle-store'

const CALLER_ID = /^[A-Za-z][A-Za-z0-9_-]{0,63}$/
/**
 * The group captures the caller id, so "clip1#/id" targets "clip1". What follows "#/" is not
 * looked at here.
 */
const REFERENCE = /^([A-Za-z][A-Za-z0-9_-]{0,63})#\//

const portableId = z.string().regex(PORTABLE_ID)
/** The digest of a stored file's bytes. */
const revision = z.string().regex(/^sha256:[0-9a-f]{64}$/)
const flag = z.boolean().optional()
const timeStamp = z.int().min(0)
const anyList = z.array(z.unknown())
const anyRecord = keyedRecord(z.string(), z.unknown())

/**
 * These ranges bind the settings that a caller chooses; a stored project's metadata takes any
 * numbers that checkCanvas accepts.
 */
const canvas = {
  width: z.int().min(320).max(7680),
  height: z.int().min(240).max(4320),
  fps: z.number().min(1).max(240),
}
/**
 * Trimming comes before the length check, so a name of spaces alone is refused.
 */
const name = z.string().trim().min(1).max(100)
const description = z.string().max(500)

/**
 * Each setting may be left out, yet an unknown key is still an error.
 */
const projectSettings = z
  .strictObject({ name, description, ...canvas, backgroundColor: matteColorSchema })
  .partial()

export const editRequestSchema = z
  .strictObject({ ...projectChoice, ops: z.array(editOpSchema).min(1) })
  .check(hasOneProject)

/**
 * Puts the required name back in place of the optional one, which makes it the only field that a
 * caller must send.
 */
export const projectCreateRequestSchema = projectSettings.extend({ id: portableId.optional(), name })

/** All that the studio stores, so that no project of its own is refused. */
const projectMetadata = z
  .strictObject({
    width: z.number(),
    height: z.number(),
    fps: z.number(),
    backgroundColor: colorSchema.optional(),
    colorBlending: z.enum(['linear', 'srgb']).optional(),
    textParentScale: z.enum(['scale', 'reflow']).optional(),
    motionBlur: anyRecord.optional(),
    colorSpace: z.enum(['srgb', 'display-p3']).optional(),
    scene3d: anyRecord.optional(),
    loudness: z.enum(['social', 'web', 'off']).optional(),
  } satisfies Record<keyof ProjectMetadata, z.ZodType>)
  .check(({ value, issues }) => {
    // No message means that the canvas is fine. The issue has no path of its own, so it lands on
    // the metadata as a whole.
    const message = checkCanvas(value)?.message
    if (message) issues.push({ code: 'custom', message, input: value })
  })

/** The outside of a stored project; what lies in its timeline is checked by the page. */
const lifecycleProjectSchema = z.strictObject({
  id: portableId,
  name: z.string().min(1).max(100),
  description,
  createdAt: timeStamp,
  updatedAt: timeStamp,
  versions: z.array(z.string()).optional(),
  duration: z.number().min(0),
  schemaVersion: z.int().min(1).optional(),
  thumbnail: z.string().optional(),
  thumbnailId: z.string().optional(),
  rootFolderName: z.string().optional(),
  metadata: projectMetadata,
  fonts: anyList.optional(),
  timeline: z.looseObject({ tracks: anyList, items: anyList }).optional(),
} satisfies Record<keyof Project | 'rootFolderName', z.ZodType>)

/** What guards a stored file against changes that the caller has not seen. */
const revisionFields = { expectedRevision: revision.optional(), force: flag }

/**
 * Builds a check with the caller's wording. Either a revision or a force of exactly true satisfies
 * it; a force of false counts as absent.
 */
function hasRevision(message: string): z.core.CheckFn<{ expectedRevision?: string; force?: boolean }> {
  return (context) => {
    const { expectedRevision, force } = context.value
    if (!expectedRevision && force !== true) refuse(context, 'expectedRevision', message)
  }
}

const savesWithRevision = hasRevision('expectedRevision is required unless force is true')

export const projectSaveRequestSchema = z
  .strictObject({ project: lifecycleProjectSchema, ...revisionFields })
  .check(savesWithRevision)

export const projectUpdateRequestSchema = z
  .strictObject({
    updates: projectSettings.refine(
      (updates) => Object.keys(updates).length > 0,
      'updates must not be empty',
    ),
    ...revisionFields,
  })
  .check(savesWithRevision)

export const mediaProbeRequestSchema = z
  .strictObject({ persist: flag, ...revisionFields })
  .check((context) => {
    // A probe that stores nothing needs no revision: {} passes, { persist: true } is refused, and
    // adding force: true lets it pass again.
    if (!context.value.persist) return
    hasRevision('expectedRevision is required for persisted probes unless force is true')(context)
  })

export const lifecycleEditRequestSchema = z
  .strictObject({
    ops: z.array(anyRecord).min(1).max(1000),
    persist: flag,
    ...revisionFields,
  })
  .check((context) => {
    // Operations are checked even when nothing will be stored, and their issues are reported along
    // with a missing revision.
    checkOperations(context)
    if (!context.value.persist) return
    hasRevision('expectedRevision is required for persisted edits unless force is true')(context)
  })

/** An operation may refer only to earlier ones, so it joins the known ones after its own check. */
function checkOperations(context: z.core.ParsePayload<{ ops: Record<string, unknown>[] }>): void {
  const known = new Set<string>()
  const { ops } = context.value
  const report = (path: (string | number)[], message: string) =>
    context.issues.push({ code: 'custom', path: ['ops', ...path], message, input: ops })

  for (const [index, operation] of ops.entries()) {
    const { callerId } = operation
    // An invalid callerId doesn't stop the other checks of its operation. It never joins the known
    // ones, though, so later references to it are reported as well.
    const isValid = typeof callerId === 'string' && CALLER_ID.test(callerId)
    if (!isValid) report([index, 'callerId'], 'callerId is required and invalid')
    else if (known.has(callerId)) report([index, 'callerId'], 'callerId must be unique')
    // The operation's own id is not known yet, so a reference to itself is refused. With
    // operations "a" and "b" in that order, "b" may point to "a" but not the reverse.
    for (const path of badReferences(operation, known)) {
      report([index, ...path], 'reference must target a prior callerId from an ID-valued field')
    }
    for (const { message } of editOpIssues(operation)) report([index], message)
    if (isValid) known.add(callerId)
  }
}

/** The places of references that name no earlier operation or stand where no id is taken. */
function badReferences(
  value: unknown,
  known: ReadonlySet<string>,
  field = '',
  path: (string | number)[] = [],
): (string | number)[][] {
  if (Array.isArray(value)) {
    // Entries keep the field name of their list, so a list under an ID-valued field may hold
    // references. The index only goes into the path.
    return value.flatMap((entry, index) => badReferences(entry, known, field, [...path, index]))
  }
  if (typeof value !== 'object' || value === null) return []
  // An object without its own $ref is a plain container, searched under the name of each key.
  if (!Object.hasOwn(value, '$ref')) {
    return Object.entries(value).flatMap(([key, inner]) => badReferences(inner, known, key, [...path, key]))
  }
  const { $ref } = value as { $ref: unknown }
  const target = typeof $ref === 'string' ? REFERENCE.exec($ref)?.[1] : undefined
  // A reference must stand alone in its object, so { $ref, other } is refused. A missing target
  // becomes an empty string, which is never known because a caller id starts with a letter.
  const isGood = Object.keys(value).length === 1 && REFERENCE_FIELDS.has(field) && known.has(target ?? '')
  return isGood ? [] : [path]
}
