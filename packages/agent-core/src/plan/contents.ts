import type { PlanContent, ProjectPlan } from './records'

type Rename = (assetId: string) => string | undefined

export function planContent(plan: ProjectPlan): PlanContent {
  return {
    title: plan.title,
    brief: plan.brief,
    scenes: plan.scenes,
    ...(plan.voice && { voice: plan.voice }),
    ...(plan.music && { music: plan.music }),
    references: plan.references,
    assets: plan.assets,
    alternatives: plan.alternatives,
    outlines: plan.outlines,
    comments: plan.comments,
  }
}

/** Nothing when the plan no longer keeps the version. */
export function versionContent(plan: ProjectPlan, version: number): PlanContent | undefined {
  if (version === plan.version) return planContent(plan)
  return plan.versions.find((entry) => entry.version === version)?.content
}

export function tellMissingVersion(plan: ProjectPlan, version: number): string {
  const kept = plan.versions.map((entry) => `v${entry.version}`).join(', ')
  return `The plan has no version ${version}; it has ${kept}.`
}

/** A later version keeps the approval, but no longer counts as approved. */
export function isPlanApproved(plan: ProjectPlan): boolean {
  return plan.approval?.version === plan.version
}

/** The operations of the library that work on the plan alone. */
const PLAN_OPERATIONS = ['propose_plan', 'write_script', 'revise_script', 'mark_build'] as const

export type PlanOperationOf<Operation> = Extract<Operation, { type: (typeof PLAN_OPERATIONS)[number] }>

export function isPlanOperation<Operation extends { type: string }>(
  operation: Operation,
): operation is PlanOperationOf<Operation> {
  return PLAN_OPERATIONS.some((type) => type === operation.type)
}

/** Of the plan as it stands and of every version that it can go back to. */
export function planSceneIds(plan: ProjectPlan): string[] {
  const earlier = plan.versions.flatMap(({ content }) => content ?? [])
  return [...new Set([plan, ...earlier].flatMap(({ scenes }) => scenes.map(({ id }) => id)))]
}

/** The library assets that the plan names, those of its earlier versions among them. */
export function planAssetIds(plan: ProjectPlan): string[] {
  const earlier = plan.versions.flatMap(({ content }) => content ?? [])
  const ids = [plan, ...earlier].flatMap(({ scenes, music, references, assets }) => [
    ...scenes.flatMap(({ visual, build }) => [...(visual.assetIds ?? []), build?.previewAssetId]),
    music?.assetId,
    ...[...references, ...assets].map(({ assetId }) => assetId),
  ])
  return [...new Set(ids.filter((id) => id !== undefined))]
}

/** Renames the library assets in every version; an asset without a new id is no longer named. */
export function remapPlanAssets(plan: ProjectPlan, rename: Rename): ProjectPlan {
  return {
    ...remapContent(plan, rename),
    versions: plan.versions.map((version) =>
      version.content ? { ...version, content: remapContent(version.content, rename) } : version,
    ),
  }
}

function renameAssetField<Field extends string, Item extends { [name in Field]?: string }>(
  record: Item,
  key: Field,
  rename: Rename,
): Item {
  const assetId = record[key]
  if (typeof assetId !== 'string') return record
  const { [key]: _, ...rest } = record
  const renamed = rename(assetId)
  return (renamed ? { ...rest, [key]: renamed } : rest) as Item
}

function remapContent<Content extends PlanContent>(content: Content, rename: Rename): Content {
  return {
    ...content,
    scenes: content.scenes.map((scene) => ({
      ...scene,
      visual: scene.visual.assetIds
        ? { ...scene.visual, assetIds: scene.visual.assetIds.flatMap((id) => rename(id) || []) }
        : scene.visual,
      ...(scene.build && { build: renameAssetField(scene.build, 'previewAssetId', rename) }),
    })),
    ...(content.music && { music: renameAssetField(content.music, 'assetId', rename) }),
    references: content.references.map((reference) => renameAssetField(reference, 'assetId', rename)),
    assets: content.assets.map((asset) => renameAssetField(asset, 'assetId', rename)),
  }
}
