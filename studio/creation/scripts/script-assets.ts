/*
 * Checks what a plan asks of library assets: that each exists and can serve its use, that regions
 * lie inside their pictures, and that videos last long enough. `checkScriptAssets` comes first,
 * since its map of records by node id is what `checkVideoLengths` reads, beside the timings.
 * Problems are gathered as issues with a pointer into the plan, so that one pass reports them
 * together.
 */
import type { ModelSummary } from '@/assets/records'
import { lookUp } from '@/base/known-entries'
import type { Canvas } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { kindOfMimeType, type MediaKind } from '@/storage/library/media-types'
import type { PlanIssue } from '../records'
import type { PictureRect } from './plan-fields'
import type { PlanNode, ScenePlan } from './plan-schema'
import type { NodeTiming } from './scene-timing'

/** What a script may know of an asset of the library. */
export interface ScriptAsset {
  /**
   * Undefined when the MIME type belongs to no known kind; such an asset can still serve as a
   * model or an environment.
   */
  kind: MediaKind | undefined
  width: number
  height: number
  fps: number
  durationSeconds: number
  model?: ModelSummary
  isEnvironment?: boolean
}

type AssetUse = 'image' | 'video' | 'model' | 'environment'

/** A medium that doesn't tell its size counts as large as the canvas. */
export function scriptAssetRecord(assetId: string, canvas: Canvas): ScriptAsset | undefined {
  const media = getMediaMetadataById(assetId)
  if (!media) return undefined
  const { width, height, fps, duration, model, environment, mimeType } = media
  return {
    kind: kindOfMimeType(mimeType) ?? undefined,
    width: width || canvas.width,
    height: height || canvas.height,
    fps,
    durationSeconds: duration,
    ...(model && { model }),
    ...(environment && { isEnvironment: true }),
  }
}

/** Why the asset cannot serve so. */
function assetUseRefusal(assetId: string, use: AssetUse, record: ScriptAsset | undefined): string | null {
  if (!record) return `There is no asset ${assetId} in the library; list_assets has them.`
  // Models and environments are told by their own fields, images and videos by kind, so one asset
  // may pass for more than one use.
  const serves =
    use === 'model'
      ? record.model !== undefined
      : use === 'environment'
        ? record.isEnvironment === true
        : record.kind === use
  if (serves) return null
  const kind = record.model ? 'model' : (record.kind ?? 'file of another kind')
  if (use === 'environment') return `Asset ${assetId} is no .hdr or .exr environment picture.`
  return `Asset ${assetId} is not ${use === 'image' ? 'an image' : `a ${use}`}; the library has it as ${kind}.`
}

/** The records of the media nodes, and the assets that cannot do what the plan wants of them. */
export function checkScriptAssets(
  { nodes, lights, animations, scene3d }: ScenePlan,
  assetOf: (assetId: string) => ScriptAsset | undefined,
): { assets: Map<string, ScriptAsset>; issues: PlanIssue[] } {
  const assets = new Map<string, ScriptAsset>()
  const issues: PlanIssue[] = []
  // Hands back the record only when the asset serves, so that a refused one never reaches the map.
  const check = (assetId: string, use: AssetUse, pointer: string) => {
    const record = assetOf(assetId)
    const message = assetUseRefusal(assetId, use, record)
    if (message) issues.push({ pointer, message })
    return message ? undefined : record
  }
  for (const [at, node] of nodes.entries()) {
    if (node.kind === 'primitive' && node.textureAssetId) {
      check(node.textureAssetId, 'image', `/nodes/${at}/textureAssetId`)
    }
    if (!isMediaNode(node)) continue
    const record = check(node.asset, node.kind, `/nodes/${at}/asset`)
    if (record) assets.set(node.id, record)
  }
  for (const [at, { environment }] of lights.entries()) {
    if (environment?.assetId) check(environment.assetId, 'environment', `/lights/${at}/environment/assetId`)
  }
  const surroundings = scene3d?.environment?.assetId
  if (surroundings) check(surroundings, 'environment', '/scene3d/environment/assetId')
  // A node without a record is passed over: an asset already refused brings no second issue about
  // its region. This has to wait until the loop over the nodes is done, because `over` may name a
  // node that stands later in the list.
  const checkRegion = (id: string, region: PictureRect | undefined, pointer: string) => {
    const record = assets.get(id)
    const message = region && record && regionRefusal(id, region, record)
    if (message) issues.push({ pointer, message })
  }
  for (const [at, { over }] of nodes.entries()) {
    if (over) checkRegion(over.node, over.rect, `/nodes/${at}/over`)
  }
  for (const [at, call] of animations.entries()) {
    // The two fields belong to different nodes, `targetRect` to the target and `rect` to the node
    // itself, hence two tests rather than a choice.
    if ('targetRect' in call) checkRegion(call.target, call.targetRect, `/animations/${at}`)
    if ('rect' in call) checkRegion(call.node, call.rect, `/animations/${at}`)
  }
  return { assets, issues }
}

/** A video may not be asked for more than it has, but for half a frame. */
export function checkVideoLengths(
  { nodes }: ScenePlan,
  timings: ReadonlyMap<string, NodeTiming>,
  assets: ReadonlyMap<string, ScriptAsset>,
  fps: number,
): PlanIssue[] {
  return nodes.flatMap((node, at): PlanIssue[] => {
    if (node.kind !== 'video') return []
    const { durationSeconds } = lookUp(assets, node.id)
    const end = (node.start ?? 0) + lookUp(timings, node.id).durationInFrames / fps
    // Whole frames seldom match a file's length exactly. At 30 fps the allowance is about 0.017 s:
    // 120 frames of a 4.00 s video pass, while 121 frames end at 4.033 s and are refused.
    if (end - durationSeconds <= 0.5 / fps) return []
    const message = `“${node.id}” plays to ${end.toFixed(2)} s of a ${durationSeconds.toFixed(2)} s video. Start earlier or give it a shorter duration.`
    return [{ pointer: `/nodes/${at}`, message }]
  })
}

export function isMediaNode(node: PlanNode): node is Extract<PlanNode, { asset: string }> {
  return 'asset' in node
}

function regionRefusal(
  id: string,
  [left, top, width, height]: PictureRect,
  picture: ScriptAsset,
): string | undefined {
  // The far edges may touch: in a picture 1920 wide, a left of 960 with a width of 960 fits, and a
  // left of 961 does not.
  const isInside = left >= 0 && top >= 0 && left + width <= picture.width && top + height <= picture.height
  if (isInside && width > 0 && height > 0) return undefined
  return `The region [${left}, ${top}, ${width}, ${height}] does not lie in the picture of “${id}”, which is ${picture.width} × ${picture.height} pixels.`
}
