/*
 * Declares the arguments of the tools that look over a project and of two that steer the editor,
 * by selection and by playhead. The lists hand out the ids that more detailed reads and edits
 * take. Long results come in pages: assets and clips share the page fields defined here, while
 * compound clips, tracks and markers share an imported page schema. The snapshot sets its own,
 * larger page size.
 */
import { z } from 'zod'
import { frameSchema, idSchema, idsSchema } from '../fields'
import { organizationNameSchema } from '../operations/library'
import { flag, optionalFrame, optionalId } from '../operations/shared-fields'
import { structurePageSchema } from '../operations/tracks'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { idList, pageOffset } from './shared-fields'

/**
 * Shared by the asset and clip lists. An empty string passes, and the text is not trimmed here.
 */
const searchText = z.string().max(200).optional()
/**
 * At the default of 40, a list of 95 entries takes three calls, at offsets 0, 40 and 80.
 */
const pageLimit = z.int().min(1).max(100).default(40)

/**
 * folderId has three states: left out it does not filter, null picks the assets outside any
 * folder, and an id picks one folder. Merging null with undefined would lose the second.
 */
export const listAssets = {
  title: 'Read project assets',
  effect: 'read',
  description: prose(`
    Lists the assets of the project's media library with their ids, labels, type, dimensions and duration.
    It filters by a search text, a folder (folderId; null lists the assets that lie in no folder) or a tag,
    and pages with an offset.`),
  schema: z.strictObject({
    query: searchText,
    folderId: idSchema.nullable().optional(),
    tag: organizationNameSchema.optional(),
    offset: pageOffset,
    limit: pageLimit,
  }),
} satisfies ToolRecord

/**
 * Takes at most 20 ids, fewer than one default page of listAssets, so the assets of a full page
 * need two calls.
 */
export const inspectAssets = {
  title: 'Inspect source assets',
  effect: 'read',
  description: prose(`
    Reads up to 20 assets' metadata: duration, frame rate, dimensions, codecs, audio, tags, attribution and
    where they are used on the timeline.`),
  schema: z.strictObject({ assetIds: idList(20) }),
} satisfies ToolRecord

/**
 * Extends the shared page schema, so paging works as in the track and marker lists. The added flag
 * does not filter the result but switches it to another kind of entry, Main and the sequence tabs.
 */
export const listCompositions = {
  title: 'List compound clips',
  effect: 'read',
  description: prose(`
    Lists the project's compound clips (nested compositions): id, name, size, frame rate, length, how many
    clips each holds, which compound clips it contains, how many wrapper clips use it, and how deep the
    nesting goes below the open timeline. Compound clips nest to any depth but never in a loop. With
    sequences (quobrix sequence list), it lists instead Main and the sequence tabs, each its own video, with
    id, name, length, clip count and which one is open.`),
  schema: structurePageSchema.extend({ sequences: flag }),
} satisfies ToolRecord

/**
 * query and assetId are both optional and may be given together. An asset id cannot stand in for a
 * clip id, since several clips may use the same asset.
 */
export const listClips = {
  title: 'Find clips',
  effect: 'read',
  description: prose(`
    Lists clips with their ids, timing in frames and volume in dB. It filters by label, by the words of a
    title or by asset, and pages with an offset. One asset can have several clips.`),
  schema: z.strictObject({
    query: searchText,
    assetId: optionalId,
    offset: pageOffset,
    limit: pageLimit,
  }),
} satisfies ToolRecord

/**
 * Uses the same schema object as listMarkers, which listCompositions extends, so a change to that
 * schema reaches all three tools.
 */
export const listTracks = {
  title: 'Read timeline tracks',
  effect: 'read',
  description: prose(`
    Lists the timeline's tracks in stack order, with their ids, kind, lock, mute, visibility, solo, sync
    lock, gain and clip counts.`),
  schema: structurePageSchema,
} satisfies ToolRecord

export const listMarkers = {
  title: 'Read timeline markers',
  effect: 'read',
  description: prose(`
    Lists the timeline's markers with their ids, frames, labels, colours, ranges and notes. It also gives
    the clip that a clip marker rides on, what each marker triggers, the in/out range and the latest frame
    allowed.`),
  schema: structurePageSchema,
} satisfies ToolRecord

/**
 * Pages are larger than in the other lists because a layer takes only one line: 1,200 layers need
 * three calls at the default of 500, or two at 1,000. A short id depends on the other ids present:
 * if two ids share their first six characters, each needs at least seven. T<n> counts from the
 * top, so a track added above shifts it. That is why both handles hold only for the revision read.
 * The flag legend is part of the description, so a new flag in the output needs an entry there.
 */
export const readProjectSnapshot = {
  title: 'Read project snapshot',
  effect: 'read',
  description: prose(`
    Reads every layer of the open timeline as compact text, one line per layer. A line has the short id,
    type, name, the centre as x,y measured from the canvas centre and the size in pixels (both at atFrame,
    by default the playhead), start and duration in frames as from+duration (left out when the layer spans
    the whole timeline), the track as T<n> counted from the top, and flags. Layer ids are the shortest
    unique prefix of the full id, at least 6 characters long, and every tool that takes clip ids accepts
    them; tools that take track ids accept T<n>. These handles hold for the revision read. The snapshot is
    far smaller than read_project on large timelines and pages with offset and limit; inspect_clips and
    inspect_finishing give details.

    Flags: r its rotation; o its opacity in %; k: its keyframed properties; fx it has effects; m masks; 3d a
    3D layer; cam* with the camera type, the camera that sees the frame; lt: with d, s, p or a, a
    directional, spot, point or ambient light; cs it casts shadows; b: its blend mode; ^ its parent; a made
    by you; p protected from agents; u: the properties that the person changed (theirs); ex it has an
    expression; ln a property link; bh behaviours; ctr a counting text, named by its number; tc text
    changes; tp: a text on a path, with the path's shape; L: an auto-layout group, with its direction; one a
    group that composites as one; shd a custom shader effect; shd! one that cannot draw.`),
  schema: z.strictObject({
    offset: pageOffset,
    limit: z.int().min(1).max(1000).default(500),
    atFrame: optionalFrame,
  }),
} satisfies ToolRecord

/**
 * The clip types form a closed list, so a new one has to be added here before a call can name it.
 * Without itemType the answer covers every type.
 */
export const describeProperties = {
  title: 'Describe animatable properties',
  effect: 'read',
  description: prose(`
    Lists the animatable properties, for every clip type or for one. Each has its key, label, unit, editor
    range (min and max), valid values (limits), default, the clip types that use it and what the value
    means. It also lists the animatable colours (key, label, clip types, meaning), which are keyed through
    the color of set_keyframes keys. Use these keys and limits with edit_properties and with keyframes.`),
  schema: z.strictObject({
    itemType: z
      .enum([
        'video',
        'audio',
        'text',
        'image',
        'graphic',
        'lottie',
        'shape',
        'adjustment',
        'controller',
        'composition',
        'subtitle',
      ])
      .optional(),
  }),
} satisfies ToolRecord

/**
 * Selects exactly the given clips, so the ids must include any clip that is to stay selected from
 * before.
 */
export const selectClips = {
  title: 'Select clips',
  effect: 'navigate',
  description: 'Selects exactly these clips in the editor.',
  schema: z.strictObject({ itemIds: idsSchema }),
} satisfies ToolRecord

/**
 * Tools that default to the playhead depend on this call: a snapshot read without atFrame gives
 * positions and sizes at the new frame.
 */
export const seekTo = {
  title: 'Move playhead',
  effect: 'navigate',
  description: 'Moves the playhead to a timeline frame.',
  schema: z.strictObject({ frame: frameSchema }),
} satisfies ToolRecord
