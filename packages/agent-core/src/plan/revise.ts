/*
 * Turns parsed input from the agent, or a choice of the person, into the next version of a plan.
 * The Zod fields at the top say what may be sent; the exported functions work out the full new
 * content and hand it to `addPlanVersion`, which checks it, compares it with the present one and
 * returns the same plan if nothing differs. Only a first proposal puts its version together here.
 * The given plan is not mutated, and refused input throws a `PlanError`. On the way, unnamed items
 * get ids, builds are carried over by scene id, and references to scenes that are gone are
 * dropped.
 */
import { z } from 'zod'
import { idSchema } from '../fields'
import type { PlanBlueprint } from './build'
import { MAX_PLAN_COMMENTS } from './comments'
import { planSceneIds, tellMissingVersion, versionContent } from './contents'
import { cutText } from './cut-text'
import {
  MAX_PLAN_SCENES,
  type PlanContent,
  type PlanScene,
  type ProjectPlan,
  planAlternativeSchema,
  planAssetSchema,
  planBriefSchema,
  planContent,
  planMusicSchema,
  planOutlineSchema,
  planReferenceSchema,
  planSceneSchema,
  planVoiceSchema,
  words,
} from './records'
import { addPlanVersion, checkPlanContent, findPlanScene, PlanError, type PlanVersionMeta } from './versions'

export { addPlanVersion, planChanges } from './versions'

const withoutId = { id: true } as const
/**
 * Build and marker are no part of what a caller writes; `withPresentBuild` takes them from the
 * plan. The id may be left out, and `assignSceneIds` then gives one.
 */
const planSceneInputSchema = planSceneSchema.omit({ build: true, markerId: true }).partial(withoutId)
const sceneInputs = z.array(planSceneInputSchema).min(1).max(MAX_PLAN_SCENES)
/**
 * Duplicates pass this schema. For `remove` they make no difference, and for `order` they are
 * refused in `putInOrder`.
 */
const sceneIds = z.array(idSchema).max(MAX_PLAN_SCENES).optional()
const noteSchema = words(160)
const title = words(120).optional()

/**
 * A list that is given replaces the plan's list whole. Left out, it is empty in a proposal and
 * stays as it was in a revision, so clearing one in a revision takes an empty array.
 */
const partLists = {
  references: z.array(planReferenceSchema.partial(withoutId)).max(40).optional(),
  assets: z.array(planAssetSchema.partial(withoutId)).max(100).optional(),
  alternatives: z.array(planAlternativeSchema.partial(withoutId)).max(10).optional(),
  outlines: z.array(planOutlineSchema.partial(withoutId)).max(3).optional(),
}

/**
 * Title, brief and scenes are optional here because a blueprint may supply them. `resolveProposal`
 * refuses the proposal if one is still missing after that.
 */
export const proposePlanFields = {
  title,
  brief: planBriefSchema.optional(),
  scenes: sceneInputs.optional(),
  /** A saved blueprint that fills in what is left out. */
  blueprint: idSchema.optional(),
  voice: planVoiceSchema.optional(),
  music: planMusicSchema.optional(),
  ...partLists,
  note: noteSchema.optional(),
}

export const writeScriptFields = { scenes: sceneInputs, note: noteSchema.optional() }

/**
 * The patches below reuse these field schemas. `unwrap` takes off the wrapper a field has in the
 * full record, so that a field left out of a patch arrives as undefined and `mergePatch` keeps the
 * plan's value.
 */
const { shape: brief } = planBriefSchema
const { shape: scene } = planSceneSchema

/** Null removes what the field sets. */
const briefPatchSchema = z.strictObject({
  goal: brief.goal.optional(),
  audience: brief.audience.unwrap().nullish(),
  platform: brief.platform.unwrap().optional(),
  frame: brief.frame.unwrap().nullish(),
  pacing: brief.pacing.unwrap().nullish(),
  tone: brief.tone.unwrap().optional(),
  lengthSeconds: brief.lengthSeconds.unwrap().nullish(),
  callToAction: brief.callToAction.unwrap().nullish(),
  brandKit: brief.brandKit.unwrap().nullish(),
  notes: brief.notes.unwrap().optional(),
  questions: brief.questions.unwrap().optional(),
})

/**
 * `sceneId` only finds the scene; its id cannot be changed. A given `visual` replaces the old one
 * entirely, since the merge is one level deep. Null is accepted just for voice, pacing and
 * seconds.
 */
const sceneEditSchema = z.strictObject({
  sceneId: idSchema,
  beat: scene.beat.optional(),
  narration: scene.narration.unwrap().optional(),
  onScreenText: scene.onScreenText.unwrap().optional(),
  visual: scene.visual.optional(),
  voice: scene.voice.unwrap().nullish(),
  pacing: scene.pacing.unwrap().nullish(),
  seconds: scene.seconds.unwrap().nullish(),
})

/**
 * Unlike in a proposal, the note is required. Null for `voice` or `music` removes it, while
 * leaving it out keeps it.
 */
export const reviseScriptFields = {
  note: noteSchema,
  title,
  brief: briefPatchSchema.optional(),
  scenes: z.array(sceneEditSchema).max(MAX_PLAN_SCENES).optional(),
  /** Each after the scene of that id, or first after null. */
  insert: z
    .array(z.strictObject({ after: idSchema.nullable(), scene: planSceneInputSchema }))
    .max(20)
    .optional(),
  remove: sceneIds,
  order: sceneIds,
  voice: planVoiceSchema.nullish(),
  music: planMusicSchema.nullish(),
  ...partLists,
  resolveComments: z.array(idSchema).max(MAX_PLAN_COMMENTS).optional(),
  /** Stands alone, as `backTo` does. */
  useOutline: idSchema.optional(),
  backTo: z.int().min(1).optional(),
}

export type PlanProposal = z.infer<z.ZodObject<typeof proposePlanFields>>
export type ScriptInput = z.infer<z.ZodObject<typeof writeScriptFields>>
export type PlanRevision = z.infer<z.ZodObject<typeof reviseScriptFields>>

type PlanSceneInput = z.infer<typeof planSceneInputSchema>
type ResolvedProposal = PlanProposal & Required<Pick<PlanProposal, 'title' | 'brief' | 'scenes'>>

/** A blueprint of the workspace, as far as a plan starts from it. */
export interface SavedPlanBlueprint {
  name: string
  /**
   * Without a plan the blueprint gives no more than a title, so the proposal has to bring its own
   * brief and scenes.
   */
  plan?: PlanBlueprint
}

/** Writes the plan whole: the first one, or the next version. */
export function proposePlan(
  plan: ProjectPlan | undefined,
  input: PlanProposal,
  made: { id: string; at: number },
  blueprint?: SavedPlanBlueprint,
): ProjectPlan {
  const proposal = resolveProposal(input, blueprint)
  const { id, at } = made
  // The caller's note comes first, then the name of the blueprint, then the defaults below. The
  // cut at 160 keeps to the limit that `noteSchema` sets for written notes.
  const note =
    input.note ??
    (input.blueprint === undefined ? undefined : cutText(`From blueprint ${proposal.title}`, 160))
  // With a plan present `made.id` goes unused: the plan keeps its id and time of creation, and the
  // proposal becomes its next version.
  if (plan) {
    const content = planContentFromInput(proposal, plan)
    return addPlanVersion(plan, content, { note: note ?? 'New plan', by: 'agent', at })
  }
  // There is nothing to compare a first version with, so its list of changes is empty. Its entry
  // carries no content either, as that is the plan itself.
  return {
    id,
    ...checkPlanContent(planContentFromInput(proposal)),
    version: 1,
    createdAt: at,
    updatedAt: at,
    versions: [{ version: 1, note: note ?? 'First plan', at, by: 'agent', changes: [] }],
  }
}

/**
 * Replaces the scenes and leaves the other parts. A scene sent with a known id is not merged with
 * the old one: it keeps just its build and marker, and a pacing left out is gone.
 */
export function writeScript(plan: ProjectPlan, input: ScriptInput, at: number): ProjectPlan {
  const content = planContent(plan)
  const scenes = assignSceneIds(input.scenes, plan)
  const note = input.note ?? 'New script'
  // The references must be cleaned before the version is made, because the check there throws on
  // an alternative whose scene is missing.
  return addPlanVersion(plan, dropDanglingSceneRefs({ ...content, scenes }), { note, by: 'agent', at })
}

/**
 * Takes one of three ways: back to a version, over to an outline, or a patch of the single parts.
 * The first two replace so much that other fields beside them are refused instead of being applied
 * in some order.
 */
export function revisePlan(plan: ProjectPlan, revision: PlanRevision, at: number): ProjectPlan {
  const meta: PlanVersionMeta = { note: revision.note, by: 'agent', at }
  const { backTo, useOutline } = revision
  if (backTo !== undefined) {
    if (!standsAlone(revision, 'backTo')) {
      throw new PlanError('backTo returns to a version on its own; revise it afterwards.')
    }
    return restorePlanVersion(plan, backTo, meta)
  }
  const content = planContent(plan)
  if (useOutline !== undefined) {
    if (!standsAlone(revision, 'useOutline')) {
      throw new PlanError('useOutline takes an outline on its own; revise it afterwards.')
    }
    return addPlanVersion(plan, adoptOutline(plan, findOutline(plan, useOutline)), meta)
  }

  const { references, assets, alternatives, outlines } = revision
  // Parts the revision leaves out are undefined here and stay; null for voice or music removes
  // them. Scenes and comments are passed even when untouched, which does no harm because the
  // comparison goes by data. Comments are resolved against the old content, so one revision may
  // resolve a comment and remove its scene.
  const revised = mergePatch(content, {
    scenes: reviseScenes(plan, revision),
    title: revision.title,
    brief: revision.brief && mergePatch(content.brief, revision.brief),
    references: references && assignListIds(references, 'r'),
    assets: assets && assignListIds(assets, 'a'),
    alternatives: alternatives && assignListIds(alternatives, 'alt'),
    outlines: outlines && assignListIds(outlines, 'o'),
    voice: revision.voice,
    music: revision.music,
    comments: resolvePlanComments(content.comments, revision.resolveComments ?? []),
  })
  // An alternative sent along for a scene that this same revision removes is dropped here and does
  // not reach the check.
  return addPlanVersion(plan, dropDanglingSceneRefs(revised), meta)
}

/** What the person wrote into the script. */
export function editSceneNarration(
  plan: ProjectPlan,
  sceneId: string,
  text: string,
  at: number,
): ProjectPlan {
  const scene = findPlanScene(plan, sceneId)
  // `findPlanScene` returns the object from this very array, so comparing by identity finds
  // exactly that scene.
  const scenes = plan.scenes.map((other) => (other === scene ? { ...scene, narration: text } : other))
  const note = `Narration of “${scene.beat}”`
  return addPlanVersion(plan, { ...planContent(plan), scenes }, { note, by: 'person', at })
}

/** Takes the person’s choice among the outlines for the script. */
export function takePlanOutline(plan: ProjectPlan, outlineId: string, at: number): ProjectPlan {
  // Does what `useOutline` does for the agent, but the version is recorded as the person's and its
  // note carries the outline's title.
  const outline = findOutline(plan, outlineId)
  const meta = { note: `Outline “${outline.title}”`, by: 'person', at } as const
  return addPlanVersion(plan, adoptOutline(plan, outline), meta)
}

/** Puts one of the wordings that were offered into its scene. */
export function takePlanWording(
  plan: ProjectPlan,
  alternativeId: string,
  wording: string,
  at: number,
): ProjectPlan {
  const alternative = plan.alternatives.find(({ id }) => id === alternativeId)
  if (!alternative) throw new PlanError('The plan no longer offers these wordings.')
  const { sceneId, field } = alternative
  // The beat is read before the change, so the note quotes the old one even when the wording
  // replaces the beat itself. An offer whose scene is gone throws here.
  const { beat } = findPlanScene(plan, sceneId)
  // The offer is removed together with the change. Taking it a second time therefore ends in the
  // error above.
  const content = {
    ...planContent(plan),
    scenes: plan.scenes.map((scene) => (scene.id === sceneId ? { ...scene, [field]: wording } : scene)),
    alternatives: plan.alternatives.filter((other) => other !== alternative),
  }
  return addPlanVersion(plan, content, { note: `Other words in “${beat}”`, by: 'person', at })
}

/** Makes an earlier version the next one. */
export function restorePlanVersion(plan: ProjectPlan, version: number, meta: PlanVersionMeta): ProjectPlan {
  // History is not cut back: restoring version 1 of a plan at version 2 gives version 3 with the
  // old content, and version 2 stays in the list.
  const content = versionContent(plan, version)
  if (!content) throw new PlanError(tellMissingVersion(plan, version))
  // Text comes from the old version, builds from the present plan, since going back in the script
  // does not undo what was built since.
  const scenes = content.scenes.map((scene) => withPresentBuild(scene, plan.scenes))
  return addPlanVersion(plan, { ...content, scenes }, meta)
}

/** The proposal with the blueprint's parts where it has none of its own. */
function resolveProposal(input: PlanProposal, saved: SavedPlanBlueprint | undefined): ResolvedProposal {
  if (input.blueprint !== undefined && !saved) {
    throw new PlanError(`This workspace has no saved blueprint ${input.blueprint}.`)
  }
  // A saved blueprint counts only if the input names it.
  const blueprint = input.blueprint === undefined ? undefined : saved
  // The name of a blueprint may be longer than a title is allowed to be, so it is cut to the same
  // 120.
  const title = input.title ?? (blueprint && cutText(blueprint.name, 120))
  const brief = input.brief ?? blueprint?.plan?.brief
  // Parts are taken whole and not mixed: one scene in the input sets aside the full list of the
  // blueprint.
  const scenes = input.scenes ?? blueprint?.plan?.scenes
  if (!title || !brief || !scenes) {
    throw new PlanError('plan propose takes a title, a brief and scenes, or a blueprint to start from.')
  }
  const voice = input.voice ?? blueprint?.plan?.voice
  const music = input.music ?? blueprint?.plan?.music
  return { ...input, title, brief, scenes, voice, music }
}

/** Of the previous content only the comments on scenes that are still there stay. */
function planContentFromInput(proposal: ResolvedProposal, previous?: ProjectPlan): PlanContent {
  // The scene ids have to be settled first, because the filter on the comments below depends on
  // them. Dangling alternatives are not dropped on this path, so a proposal that names a missing
  // scene in one is refused by the content check.
  const scenes = assignSceneIds(proposal.scenes, previous)
  const ids = new Set(scenes.map(({ id }) => id))
  return {
    title: proposal.title,
    brief: proposal.brief,
    scenes,
    ...(proposal.voice && { voice: proposal.voice }),
    ...(proposal.music && { music: proposal.music }),
    references: assignListIds(proposal.references ?? [], 'r'),
    assets: assignListIds(proposal.assets ?? [], 'a'),
    alternatives: assignListIds(proposal.alternatives ?? [], 'alt'),
    outlines: assignListIds(proposal.outlines ?? [], 'o'),
    comments: previous?.comments.filter(({ sceneId }) => ids.has(sceneId)) ?? [],
  }
}

/**
 * Works in a fixed order: check the ids, remove and edit, insert, then sort. The checks come first
 * so that they speak of the scenes the caller knows, and sorting comes last so that `order` covers
 * the inserted scenes too.
 */
function reviseScenes(plan: ProjectPlan, revision: PlanRevision): PlanScene[] {
  const { scenes } = plan
  const { scenes: edits = [], insert = [], remove = [], order } = revision
  const known = scenes.map(({ id }) => id)
  const edited = edits.map(({ sceneId }) => sceneId)
  // `after ?? []` makes `flatMap` skip null, which names no scene. An insert can only follow a
  // scene the plan already has, not one inserted by the same revision.
  requireKnownScenes([...edited, ...remove, ...insert.flatMap(({ after }) => after ?? [])], known)
  // Only the first edit of a scene would be found below, and a second would be lost without a
  // word.
  if (new Set(edited).size < edited.length) {
    throw new PlanError('Each scene is edited once per revision; merge its changes.')
  }
  if (edited.some((id) => remove.includes(id))) {
    throw new PlanError('A scene is both edited and removed; do one.')
  }

  const revised = scenes
    .filter(({ id }) => !remove.includes(id))
    .map((scene) => {
      // Without an edit the empty object leaves `sceneId` undefined, and the scene passes through
      // unchanged.
      const { sceneId, ...patch } = edits.find((edit) => edit.sceneId === scene.id) ?? {}
      return sceneId === undefined ? scene : mergePatch(scene, patch)
    })
  // The ids are given to the inserted scenes in one go, so two unnamed ones cannot get the same
  // number. An id the caller chose is kept, and a clash with another scene comes out in
  // `checkPlanContent`.
  const inserted = assignListIds(
    insert.map(({ scene }) => scene),
    's',
    planSceneIds(plan),
  )
  for (const [index, { after }] of insert.entries()) {
    // For null nothing is found, and -1 + 1 puts the scene at index 0. For a real id -1 means that
    // the scene was known but has just been removed. The search is repeated at each step because
    // earlier inserts shift the positions.
    const anchor = revised.findIndex(({ id }) => id === after)
    if (after !== null && anchor < 0) {
      throw new PlanError(`Scene ${after} is removed; insert after another scene.`)
    }
    revised.splice(anchor + 1, 0, inserted[index]!)
  }
  return order ? putInOrder(revised, order) : revised
}

function putInOrder(scenes: readonly PlanScene[], order: readonly string[]): PlanScene[] {
  // With distinct scene ids, equal length and every scene present rule out duplicates and
  // strangers: a, a, b, c for a, b, c, d has the length but lacks d.
  if (order.length !== scenes.length || !scenes.every(({ id }) => order.includes(id))) {
    throw new PlanError(`order lists every scene once: ${scenes.map(({ id }) => id).join(', ')}.`)
  }
  return scenes.toSorted((one, other) => order.indexOf(one.id) - order.indexOf(other.id))
}

function requireKnownScenes(ids: readonly string[], known: readonly string[]): void {
  const unknown = ids.filter((id) => !known.includes(id))
  if (unknown.length === 0) return
  throw new PlanError(
    `The revision names scenes the plan does not have: ${unknown.join(', ')}. Its scenes are ${known.join(', ')}.`,
  )
}

type Outline = ProjectPlan['outlines'][number]

function findOutline({ outlines }: ProjectPlan, outlineId: string): Outline {
  const outline = outlines.find(({ id }) => id === outlineId)
  if (outline) return outline
  const known = outlines.map(({ id }) => id).join(', ') || 'none'
  throw new PlanError(`The plan has no outline ${outlineId}; its outlines are ${known}.`)
}

/**
 * The outlines are cleared, as the choice among them is made. Comments and alternatives on scenes
 * the outline does not carry on go too.
 */
function adoptOutline(plan: ProjectPlan, outline: Outline): PlanContent {
  const scenes = assignSceneIds(outline.scenes, plan)
  return dropDanglingSceneRefs({ ...planContent(plan), scenes, outlines: [] })
}

function resolvePlanComments(
  comments: PlanContent['comments'],
  ids: readonly string[],
): PlanContent['comments'] {
  const unknown = ids.filter((id) => !comments.some((comment) => comment.id === id))
  if (unknown.length > 0) {
    throw new PlanError(
      `The plan has no comment ${unknown.join(', ')}. Read the plan (quobrix plan read) for its comments.`,
    )
  }
  // Resolving a comment that is resolved already gives the same data and so makes no version.
  return comments.map((comment) => (ids.includes(comment.id) ? { ...comment, resolved: true } : comment))
}

/**
 * Facts and assets can do without a scene and lose just the missing ids, even down to an empty
 * list. Alternatives and comments are about a single scene and go with it.
 */
function dropDanglingSceneRefs(content: PlanContent): PlanContent {
  const known = new Set(content.scenes.map(({ id }) => id))
  const isKnown = ({ sceneId }: { sceneId: string }) => known.has(sceneId)
  const withKnownScenes = <Item extends { sceneIds: string[] }>(item: Item): Item => ({
    ...item,
    sceneIds: item.sceneIds.filter((id) => known.has(id)),
  })
  return {
    ...content,
    references: content.references.map((reference) => ({
      ...reference,
      facts: reference.facts.map(withKnownScenes),
    })),
    assets: content.assets.map(withKnownScenes),
    alternatives: content.alternatives.filter(isKnown),
    comments: content.comments.filter(isKnown),
  }
}

/** New ids avoid those of all kept versions, so that nothing said or built of a removed scene meets a new one. */
function assignSceneIds(scenes: readonly PlanSceneInput[], plan?: ProjectPlan): PlanScene[] {
  // Without a plan no id is taken and numbering starts at s1. With one, a scene that keeps its id
  // also keeps its build and marker.
  return assignListIds(scenes, 's', plan && planSceneIds(plan)).map((scene) =>
    withPresentBuild(scene, plan?.scenes ?? []),
  )
}

/** What is built of a scene stands on the timeline, whatever the script says. */
function withPresentBuild(scene: PlanScene, present: readonly PlanScene[]): PlanScene {
  // Matching is by id alone. The present values win even when they are undefined, so an old build
  // cannot come back with an old scene.
  const built = present.find(({ id }) => id === scene.id)
  return built ? { ...scene, build: built.build, markerId: built.markerId } : scene
}

/**
 * Numbers the items that have no id and leaves the others as they are. With prefix s, s1 taken and
 * ids none, s2, none, the result is s3, s2, s4. It does not look for duplicates among the given
 * ids.
 */
function assignListIds<Item extends { id?: string }>(
  items: readonly Item[],
  prefix: string,
  taken: readonly string[] = [],
): (Item & { id: string })[] {
  // The given ids of the whole list are gathered beforehand, so an unnamed item early in the list
  // cannot take a number that a later item already has.
  const used = new Set([...taken, ...items.map(({ id }) => id)])
  let number = 1
  return items.map((item) => {
    // The counter only grows, so an id given here need not be added to `used`.
    while (item.id === undefined && used.has(`${prefix}${number}`)) number++
    return { ...item, id: item.id ?? `${prefix}${number++}` }
  })
}

/** Of the patch null removes a field and undefined keeps it. */
function mergePatch<Item extends object>(
  record: Item,
  patch: { [Field in keyof Item]?: Item[Field] | null },
): Item {
  // Undefined has to go before the spread, where it would overwrite the record's value.
  const changes = Object.entries(patch).filter(([, value]) => value !== undefined)
  const merged = Object.entries({ ...record, ...Object.fromEntries(changes) })
  // Null is filtered after merging, so that it first displaces the old value: `{ pacing: 'calm',
  // seconds: 4 }` with `{ pacing: null }` becomes `{ seconds: 4 }`. Nested objects are replaced,
  // not merged.
  return Object.fromEntries(merged.filter(([, value]) => value !== null)) as Item
}

/** The operation's own `type` may come along. */
function standsAlone(revision: PlanRevision, field: keyof PlanRevision): boolean {
  // The note is let through because a revision must have one. An empty list is still a value, so
  // `remove: []` beside `backTo` is refused.
  return Object.entries(revision).every(
    ([name, value]) => value === undefined || name === field || name === 'note' || name === 'type',
  )
}
