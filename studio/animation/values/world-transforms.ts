/*
 * Finds where a layer stands in the canvas at a frame of the timeline. A resolver supplies the
 * transform of a layer by itself, and `worldTransformOf` combines it with the parents. The session
 * holds one resolver with its caches per frame, so layers asked for with the same source share
 * that work. A layer under edit borrows these caches: its entries are swapped for the call and put
 * back afterwards.
 */
import type { ItemKeyframes, ItemTransform, TimelineItem } from '@/document/records'
import { markerZoomAt } from '@/document/values/marker-effects'
import type {
  EvaluationSession,
  ResolvedTransform,
  SharedTransforms,
  TransformResolver,
  TransformSource,
} from '../records'
import { layerTransformAt } from './layer-transform'
import { createTransformSession, rigWeightAt, worldTransformOf } from './parents'
import { freshCaches } from './session-caches'

/** The layer that is being edited, with keys and a drag that the look-ups don't know yet. */
export interface OwnLayer {
  itemId: string
  keyframes?: ItemKeyframes
  previewTransform?: Partial<ItemTransform>
}

/** Each layer by itself at one frame of the timeline, for `worldTransformOf`. */
export function makeTransformResolver(
  source: TransformSource,
  frame: number,
  session: EvaluationSession | undefined,
  own?: OwnLayer,
): TransformResolver {
  const { canvas, getItem, markers } = source
  // The own keys stand in for one layer; other ids still go to the source.
  const getKeyframes = (id: string) =>
    own?.keyframes && own.itemId === id ? own.keyframes : source.getKeyframes?.(id)
  // Without a drag of its own, the edited layer falls back to the preview of the source.
  const getPreviewTransform = (id: string) =>
    (own?.itemId === id ? own.previewTransform : undefined) ?? source.getPreviewTransform?.(id)
  // `getKeyframes` comes after the spread, so it replaces the look-up of the source and the
  // context sees the own keys too.
  const context =
    session && source.getKeyframes ? { ...source, globalFrame: frame, getKeyframes, session } : undefined
  return {
    getItem,
    textParentScale: canvas.textParentScale,
    rigWeight: rigWeightAt(frame, getKeyframes, canvas.fps),
    // Keys count from the start of the item: at frame 100, an item from frame 40 is resolved at
    // 60. Without markers the zoom is 1.
    resolveLocal: (item) =>
      layerTransformAt(
        item,
        {
          canvas,
          relativeFrame: frame - item.from,
          keyframes: getKeyframes(item.id),
          previewTransform: getPreviewTransform(item.id),
          markerZoom: markers?.length ? markerZoomAt(markers, item.id, frame, canvas.fps, item.originId) : 1,
        },
        context,
      ),
  }
}

/** In the canvas at a frame of the timeline. All layers of a pass that are asked for alike share their parents. */
export function worldTransformAt(
  item: TimelineItem,
  source: TransformSource,
  frame: number,
  session: EvaluationSession,
  own?: OwnLayer,
): ResolvedTransform {
  const { resolver, session: shared } = sharedTransforms(source, frame, session)
  // Compared by identity: equal keys in a new object count as another version and take the longer
  // way.
  const isAlike =
    (!own?.keyframes || own.keyframes === source.getKeyframes?.(item.id)) &&
    (!own?.previewTransform || own.previewTransform === source.getPreviewTransform?.(item.id)) &&
    source.getItem(item.id) === item
  if (isAlike) return worldTransformOf(item, resolver, shared)

  // Another version of the layer: its parents are the same, its own place is for this answer alone.
  const alone = { ...source, springs: undefined }
  // This resolver isn't stored in the session, so later layers don't meet the own keys through it.
  const local = makeTransformResolver(alone, frame, freshCaches(session), own).resolveLocal(item)
  const { cache, locals } = shared
  // Remembered before the swap. The old world entry has to go, or it could answer in place of the
  // new `local`.
  const kept = { world: cache.get(item.id), local: locals.get(item.id) }
  cache.delete(item.id)
  locals.set(item.id, local)
  const world = worldTransformOf(item, resolver, shared)
  putBack(cache, item.id, kept.world)
  putBack(locals, item.id, kept.local)
  return world
}

function putBack<Value>(map: Map<string, Value>, key: string, value: Value | undefined): void {
  // Deleting brings back the state without an entry; storing undefined would leave a key that
  // `has` reports.
  if (value === undefined) map.delete(key)
  else map.set(key, value)
}

function sharedTransforms(
  source: TransformSource,
  frame: number,
  session: EvaluationSession,
): SharedTransforms {
  // There is one entry per frame, so asking with another source replaces the former one.
  const known = session.transforms.get(frame)
  if (known && isSameSource(known.source, source)) return known
  const shared = {
    source,
    resolver: makeTransformResolver(source, frame, session),
    session: createTransformSession(),
  }
  session.transforms.set(frame, shared)
  return shared
}

/**
 * The look-ups are compared by identity. A caller that creates new functions for each layer
 * therefore loses the sharing, even if they answer alike.
 */
function isSameSource(a: TransformSource, b: TransformSource): boolean {
  return (
    a.getItem === b.getItem &&
    a.getKeyframes === b.getKeyframes &&
    a.getPreviewTransform === b.getPreviewTransform &&
    a.markers === b.markers &&
    a.canvas.width === b.canvas.width &&
    a.canvas.height === b.canvas.height &&
    a.canvas.fps === b.canvas.fps &&
    a.canvas.textFitHeights === b.canvas.textFitHeights
  )
}
