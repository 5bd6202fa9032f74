/*
 * Checks plan content, tells what changed in it and adds it to the history as the next version.
 * `addPlanVersion` is the way in: it runs `checkPlanContent`, compares the result with the present
 * content through `planChanges`, and builds a new plan object only if there is a difference. The
 * plan holds the current content itself, while entries in `versions` receive theirs when they are
 * superseded.
 */
import { isSameData } from '../plain-data'
import {
  MAX_PLAN_VERSIONS,
  PLAN_PARTS,
  PLAN_SCENE_FIELDS,
  type PlanChange,
  type PlanContent,
  type PlanScene,
  type PlanVersion,
  type ProjectPlan,
  planContent,
  planContentSchema,
} from './records'

/** A refused change of the plan, worded for the person and the agent. */
export class PlanError extends Error {
  override name = 'PlanError'
}

export type PlanVersionMeta = Pick<PlanVersion, 'note' | 'by' | 'at'>

/** The plan with the content as its next version, or the same plan when nothing changed. */
export function addPlanVersion(plan: ProjectPlan, content: PlanContent, meta: PlanVersionMeta): ProjectPlan {
  // Comparison uses the checked data, not the argument, so text that differs only in what the
  // schema trims is no change.
  const next = checkPlanContent(content)
  const current = planContent(plan)
  const changes = planChanges(current, next)
  if (changes.length === 0) return plan

  const version = plan.version + 1
  // The entry of the version now being left gets its content here, the last moment at which the
  // plan still has it.
  const earlier = plan.versions.map((entry) =>
    entry.version === plan.version ? { ...entry, content: current } : entry,
  )
  const { note, at, by } = meta
  // The fields are picked by hand, so a new field of the plan outside its content is lost unless
  // it is added here. The oldest entries fall off the front of the list once it passes the limit.
  return {
    id: plan.id,
    createdAt: plan.createdAt,
    ...(plan.approval && { approval: plan.approval }),
    ...next,
    version,
    updatedAt: at,
    versions: [...earlier, { version, note, at, by, changes }].slice(-MAX_PLAN_VERSIONS),
  }
}

export function checkPlanContent(content: PlanContent): PlanContent {
  // Both checks on scene ids run before the schema, so that these mistakes get a message that
  // names the problem plainly.
  const sceneIds = new Set(content.scenes.map(({ id }) => id))
  if (sceneIds.size < content.scenes.length) {
    throw new PlanError('Two scenes share an ID; give each scene its own.')
  }
  const unknown = content.alternatives.map(({ sceneId }) => sceneId).filter((id) => !sceneIds.has(id))
  if (unknown.length > 0) {
    throw new PlanError(`Alternatives name scenes the plan does not have: ${unknown.join(', ')}.`)
  }
  const checked = planContentSchema.safeParse(content)
  if (checked.success) return checked.data
  // Only the first issue is told, with its path joined by dots, such as `scenes.0.beat`.
  const issue = checked.error.issues[0]
  throw new PlanError(`The plan is not valid: ${issue?.path.join('.')} ${issue?.message}`.trim())
}

export function findPlanScene(plan: ProjectPlan, sceneId: string): PlanScene {
  const scene = plan.scenes.find(({ id }) => id === sceneId)
  if (scene) return scene
  const known = plan.scenes.map(({ id }) => id).join(', ')
  throw new PlanError(`The plan has no scene ${sceneId}; its scenes are ${known}.`)
}

/** Where the scenes are built is no part of the content, so it never counts as a change. */
export function planChanges(before: PlanContent, after: PlanContent): PlanChange[] {
  const earlier = new Map(before.scenes.map((scene) => [scene.id, scene]))
  const later = new Set(after.scenes.map(({ id }) => id))
  // Only ids found in both lists are compared, so adding or removing a scene does not make its
  // neighbours count as moved.
  const inPlace = commonSubsequence(
    [...earlier.keys()].filter((id) => later.has(id)),
    [...later].filter((id) => earlier.has(id)),
  )
  return [
    ...PLAN_PARTS.filter((part) => part !== 'scenes' && !isSameData(before[part], after[part])).map(
      (part) => ({ part, kind: 'edited' as const }),
    ),
    ...after.scenes.flatMap((scene) => sceneChanges(earlier.get(scene.id), scene, inPlace.has(scene.id))),
    ...[...earlier.keys()]
      .filter((sceneId) => !later.has(sceneId))
      .map((sceneId) => ({ part: 'scenes' as const, sceneId, kind: 'removed' as const })),
  ]
}

/**
 * A scene can be both moved and edited and then gives two changes; one that is neither gives none.
 */
function sceneChanges(before: PlanScene | undefined, after: PlanScene, staysInPlace: boolean): PlanChange[] {
  const scene = { part: 'scenes' as const, sceneId: after.id }
  if (!before) return [{ ...scene, kind: 'added' }]
  const fields = PLAN_SCENE_FIELDS.filter((field) => !isSameData(before[field], after[field]))
  const changes: PlanChange[] = []
  if (!staysInPlace) changes.push({ ...scene, kind: 'moved' })
  if (fields.length > 0) changes.push({ ...scene, kind: 'edited', fields })
  return changes
}

/** The longest run of ids that both lists hold in the same order. */
function commonSubsequence(one: readonly string[], other: readonly string[]): Set<string> {
  // The extra row and column of zeros stand for the end of a list. Cell i, j holds the longest
  // common length from those positions on, so filling runs backwards.
  const lengths = Array.from({ length: one.length + 1 }, () => new Array<number>(other.length + 1).fill(0))
  const lengthFrom = (i: number, j: number) => lengths[i]![j]!
  for (let i = one.length - 1; i >= 0; i--) {
    for (let j = other.length - 1; j >= 0; j--) {
      lengths[i]![j] =
        one[i] === other[j]
          ? lengthFrom(i + 1, j + 1) + 1
          : Math.max(lengthFrom(i + 1, j), lengthFrom(i, j + 1))
    }
  }
  const common = new Set<string>()
  let i = 0
  let j = 0
  while (i < one.length && j < other.length) {
    if (one[i] === other[j]) {
      common.add(one[i]!)
      i++
      j++
    } else if (lengthFrom(i + 1, j) >= lengthFrom(i, j + 1)) {
      // On a tie the walk skips in the first list: from b, a to a, b it passes over b and keeps a,
      // so b is the one reported as moved.
      i++
    } else {
      j++
    }
  }
  return common
}
