import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { RenderSpan, ResolvedTransform } from '@/animation/records'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import { evaluateLane } from '@/animation/values/interpolation'
import type { ItemKeyframes, ItemTransform, ModelItem, ModelSurface, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { ModelLook, ModelMember } from '../pass/records'
import { modelPoseAt } from '../placement/layer-lookups'
import { resolveLayer3DPlacement } from '../placement/layer-placement'
import type { Layer3DPlacement, SceneDrawContext } from '../records'
import { primitiveTextureOf } from './scene-texture'

/** A layer that becomes a body of the scene, with its transform at the frame. */
export interface MemberRequest {
  item: TimelineItem
  transform: ItemTransform & Pick<ResolvedTransform, 'contentScaleX' | 'contentScaleY'>
  frame: number
  rctx: SceneDrawContext
  renderSpan?: RenderSpan
}

export interface ModelSources {
  /** The address of a medium in this session. */
  srcOf(mediaId: string): string | undefined
  /** A missing file fails the render. */
  strict: boolean
  /** The picture of a composition layer by itself; null where it shows none. */
  screenOf(itemId: string): Promise<OffscreenCanvas | null>
}

/** Null for a layer that is no model, or has no place in the scene. */
export async function buildModelSceneMember(
  request: MemberRequest,
  { srcOf, strict, screenOf }: ModelSources,
): Promise<ModelMember | null> {
  const { transform, frame, rctx } = request
  const item = itemAt(request)
  const placement = item.type === 'model' ? placeMember(request) : null
  if (item.type !== 'model' || !placement) return null
  const { depth = item.transform?.height ?? 1 } = item.transform ?? {}
  const { uniform } = outputScale(rctx.canvasSettings)
  const { width, height } = transform
  const member = {
    key: item.id,
    placement: placement.placement,
    size: { width, height, depth: Math.max(1, depth) * uniform },
    pivot: item.model?.pivot,
    opacity: transform.opacity,
    surface: lookOf(item.model?.surface ?? {}),
  }
  const { source } = item
  if (source.kind === 'gltf') {
    const keyframes = rctx.getCurrentKeyframes(item.id)
    return {
      ...member,
      mediaId: source.mediaId,
      src: srcOf(source.mediaId),
      pose: modelPoseAt(item, keyframes, frame, rctx.fps),
      materials: await looksOf(modelMaterialValuesAt(item, keyframes, frame - item.from, rctx.fps), screenOf),
    }
  }
  const doubleSided = item.model?.surface?.doubleSided ?? false
  const screen = await primitiveTextureOf(item, srcOf, strict)
  return {
    ...member,
    mediaId: `primitive:${primitiveKey(item, member.size)}:${doubleSided}`,
    surface: { ...member.surface, ...(screen && { screen }) },
    primitive: { source, doubleSided },
  }
}

/** What replaces the materials of the model at a frame of the clip, by their names. */
export function modelMaterialValuesAt(
  { model }: ModelItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): Record<string, ModelSurface> {
  const materials: Record<string, ModelSurface> = { ...model?.materials }
  for (const { property, keyframes: keys } of keyframes?.properties ?? []) {
    const key = keys.length > 0 ? parsePropertyKey(property) : null
    if (key?.kind !== 'modelMaterial') continue
    const field = key.field as 'metalness' | 'roughness' | 'emissiveIntensity'
    const stored = materials[key.material]
    materials[key.material] = { ...stored, [field]: evaluateLane(keys, frame, stored?.[field] ?? 0, fps) }
  }
  return materials
}

/** Where a body stands; a layer that lies flat has a place in the scene as well. */
export function placeMember(request: MemberRequest): Layer3DPlacement | null {
  return resolveLayer3DPlacement({ ...request, rctx: { ...request.rctx, scene3dCapture() {} } })
}

export function itemAt({ item, frame, rctx }: MemberRequest): TimelineItem {
  const expression = expressionContextForFrame(rctx.canvasSettings, frame)
  return evaluateItemAtFrame(item, rctx.getCurrentKeyframes(item.id), frame - item.from, rctx.fps, expression)
}

async function looksOf(
  materials: Readonly<Record<string, ModelSurface>>,
  screenOf: ModelSources['screenOf'],
): Promise<Record<string, ModelLook>> {
  const looks = Object.entries(materials).map(async ([name, surface]) => {
    const screen = surface.baseColorFrom ? await screenOf(surface.baseColorFrom) : null
    // The glass of a device is often black, which would swallow the picture.
    const look = screen ? { baseColor: '#ffffff', ...lookOf(surface), screen } : lookOf(surface)
    return [name, look] as const
  })
  return Object.fromEntries(await Promise.all(looks))
}

function lookOf({
  color,
  textureMediaId: _texture,
  baseColorFrom: _screen,
  doubleSided: _sides,
  ...look
}: ModelSurface): ModelLook {
  return { ...look, ...(color && { baseColor: color }) }
}

/** Only rounded boxes depend on their size. */
function primitiveKey({ source }: ModelItem, size: ModelMember['size']): string {
  const isRounded = source.kind === 'primitive' && source.shape === 'box' && (source.cornerRadius ?? 0) > 0
  return JSON.stringify(isRounded ? [source, size] : source)
}
