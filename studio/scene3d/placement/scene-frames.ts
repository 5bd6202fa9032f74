/*
 * Turns the poses of one frame into matrices that place layers in the scene, following 3D parents
 * upwards. A layer's placement is its box, stood up about its anchor and then carried by its
 * parent's map, which in turn needs the parent's own frame, so the work recurses up the chain.
 * Poses and unit frames are kept for the life of the instance, so another frame or changed items
 * need a new one. A shared set of ids in progress stops the recursion when layers carry each
 * other.
 */
import { boxMatrixOf, pivotOf } from '@/animation/values/box-matrix'
import { DEFAULT_LAYER_3D } from '@/animation/values/evaluate-item'
import type { Point } from '@/base/geometry'
import { IDENTITY4, invert4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import type { ItemTransform, TransformParent } from '@/document/records'
import { bindingBasis, liftFlat, placeLayer3D } from '../math/layer-model'
import { planeMatrix } from './layer-plane'
import type { Scene3DSource, ScenePose } from './scene-source'

/** The space that a layer's own place counts in. */
export interface OwnSpace {
  /**
   * Identity unless a 3D parent carries the layer.
   */
  parent: Matrix4
  /** px of the canvas from its top left. */
  anchor: Point
  /**
   * Local values under a 3D parent, world values otherwise.
   */
  transform: ItemTransform
}

/** The layers of one frame in space, each carried by its 3D parents. */
export class SceneFrames {
  /**
   * Null is a settled answer for an id without a pose; only undefined means that it hasn't been
   * asked for.
   */
  private readonly poses = new Map<string, ScenePose | null>()
  private readonly unitFrames = new Map<string, Matrix4>()
  /**
   * Layers whose parent map is being worked out right now.
   */
  private readonly visiting = new Set<string>()
  private readonly centre: Point

  constructor(
    private readonly source: Scene3DSource,
    private readonly frame: number,
    /** Layers that turn towards something, by id. */
    private readonly aims: ReadonlyMap<string, Matrix4 | null> = new Map(),
  ) {
    this.centre = { x: source.width / 2, y: source.height / 2 }
  }

  pose(id: string): ScenePose | null {
    const known = this.poses.get(id)
    if (known !== undefined) return known
    const item = this.source.item(id)
    const pose = item ? this.source.pose(item, this.frame) : null
    this.poses.set(id, pose)
    return pose
  }

  parent3D(id: string): string | null {
    const pose = this.pose(id)
    // A 3D parent needs all of this: the layer has 3D values, isn't planar and is bound, and the
    // parent has 3D values too. Otherwise the flat world pose does the work.
    const parentId = pose?.layer3d && !pose.planar && pose.binding?.parentItemId
    return parentId && this.pose(parentId)?.layer3d ? parentId : null
  }

  /** The anchor in the scene. */
  anchorPoint(id: string): Vector3 {
    // Only z is read from the 3D values; the layer's turns and aim don't enter here.
    const { parent, anchor } = this.ownSpace(id)
    return placePoint4(parent, [anchor.x, anchor.y, this.pose(id)?.layer3d?.z ?? 0])
  }

  ownSpace(id: string): OwnSpace {
    const pose = this.pose(id)
    if (!pose) return { parent: IDENTITY4, anchor: this.centre, transform: EMPTY_BOX }
    const parentId = this.parent3D(id)
    // The parent's map already brings the parent's share, so world values here would count it
    // twice.
    const transform = parentId ? pose.local : pose.world
    const parent = parentId ? this.whileVisiting(id, () => this.parentMap(parentId, pose)) : IDENTITY4
    return { parent, anchor: this.anchorOf(transform), transform }
  }

  /** The space that the layer's position values count in. */
  valueSpace(id: string): Matrix4 {
    const pose = this.pose(id)
    const parentId = this.parent3D(id)
    if (pose && parentId) return this.whileVisiting(id, () => this.parentMap(parentId, pose))
    // With no 3D parent, the world pose already holds the parent's movement but the position
    // values don't, so the flat parent's change since the binding is applied here.
    const binding = pose?.binding
    if (!binding) return IDENTITY4
    const basis = liftFlat(bindingBasis(binding), this.centre)
    const { parentReference } = binding
    const parent = this.pose(binding.parentItemId)
    const reference = parent && parentReference && invert4(this.flatBox(parentReference))
    return reference ? multiply4(this.flatBox(parent.world), multiply4(reference, basis)) : basis
  }

  /** From px of the layer's box, counted from its top left corner, into the scene. */
  placement(id: string): Matrix4 {
    const { parent, anchor, transform } = this.ownSpace(id)
    const { layer3d = DEFAULT_LAYER_3D, flipX = false, flipY = false } = this.pose(id) ?? {}
    const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
    // Puts the anchor of the box exactly on the anchor in space: at 900 with a width of 100 and no
    // anchor of its own, the left edge is at 850.
    const box = planeMatrix({
      left: anchor.x - anchorX,
      top: anchor.y - anchorY,
      width,
      height,
      anchorX,
      anchorY,
      rotation: transform.rotation,
      skew: transform.skew ?? 0,
      skewAxis: transform.skewAxis ?? 0,
      flipX,
      flipY,
    })
    const standing = placeLayer3D(anchor, layer3d, this.aims.get(id) ?? undefined)
    // Read from right to left: the flat box, then the stand about the anchor, then the parent.
    return multiply4(parent, multiply4(standing, box))
  }

  /** What a child that is bound to this layer keeps of it. */
  referenceFor(id: string): Matrix4 {
    const pose = this.pose(id)
    // Undoing the flat world box leaves just what 3D adds to it. Flat layers and boxes that can't
    // be inverted give identity.
    const flat = pose?.layer3d && invert4(this.flatBox(pose.world))
    return flat ? multiply4(this.unitFrame(id), flat) : IDENTITY4
  }

  /** From the layer's unit box into the scene. */
  private unitFrame(id: string): Matrix4 {
    const known = this.unitFrames.get(id)
    if (known) return known
    const pose = this.pose(id)
    if (!pose) return IDENTITY4
    // Reached again through a loop, the layer answers with its flat box. This returns before the
    // cache is written, so the stopgap isn't kept as its frame.
    if (this.visiting.has(id)) return this.flatBox(pose.world)
    const { parent, anchor, transform } = this.ownSpace(id)
    const standing = placeLayer3D(anchor, pose.layer3d ?? DEFAULT_LAYER_3D, this.aims.get(id) ?? undefined)
    const frame = multiply4(parent, multiply4(standing, this.flatBox(transform)))
    this.unitFrames.set(id, frame)
    return frame
  }

  /** Carries a child's own space along with what its parent did since they were bound. */
  private parentMap(parentId: string, { binding }: ScenePose): Matrix4 {
    // The cast holds because both callers first get a parent id, which exists only with a binding.
    const { parentReference, parentReference3D } = binding as TransformParent
    const basis = liftFlat(bindingBasis(binding as TransformParent), this.centre)
    if (!parentReference) return basis
    const flat = this.flatBox(parentReference)
    const reference = invert4(parentReference3D ? multiply4(parentReference3D, flat) : flat)
    // An unmoved parent cancels its own reference and leaves the basis; a parent that has turned
    // since adds just that turn. A reference without an inverse also falls back to the basis.
    return reference ? multiply4(this.unitFrame(parentId), multiply4(reference, basis)) : basis
  }

  private whileVisiting<Result>(id: string, work: () => Result): Result {
    // In a loop the same id can enter twice; only the outer call may take the mark away, or the
    // inner one would lift the guard too early.
    const isFirst = !this.visiting.has(id)
    this.visiting.add(id)
    try {
      return work()
    } finally {
      if (isFirst) this.visiting.delete(id)
    }
  }

  private flatBox(transform: ItemTransform): Matrix4 {
    return liftFlat(boxMatrixOf(transform), this.centre)
  }

  private anchorOf(transform: ItemTransform): Point {
    const pivot = pivotOf(transform)
    return { x: this.centre.x + pivot.x, y: this.centre.y + pivot.y }
  }
}

/**
 * Stands in for a layer without a pose, which then is a point at the centre of the canvas.
 */
const EMPTY_BOX: ItemTransform = { x: 0, y: 0, width: 0, height: 0, rotation: 0, opacity: 1 }
