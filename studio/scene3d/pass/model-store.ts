/*
 * Holds what was read from model files, and the instances that draw it, in two maps: resources by
 * media id, so that layers can share one, and instances by layer key. For each frame, `prepare`
 * waits for the resources and matches the instances to them, and `place` then puts the instances
 * into `group`. `prepare` also raises the frame count by which unused resources are dropped.
 */
import { Group, type Light, type WebGPURenderer } from 'three/webgpu'
import { Scene3DAssetError } from '@/assets/bounded-reading'
import { createLogger } from '@/base/logger'
import { noteDrawnModel } from './drawn-models'
import { ModelInstance } from './model-instance'
import { loadModelResource, type ModelResource } from './model-resource'
import { createPrimitive } from './primitive-resource'
import type { SceneModel } from './records'
import type { SurfaceShading } from './surface-shading'
import { TextureTranscoder } from './texture-transcoder'

/**
 * `loading` doesn't reject: a failed read ends as null, with the reason in `problem`.
 */
interface HeldResource {
  loading: Promise<ModelResource | null>
  src: string | undefined
  /** Why it can't be drawn. */
  problem?: string
  lastUse: number
}

/** Frames after which a model that nothing draws is dropped. */
const KEPT_FRAMES = 240
/** A file that could not be read is tried again after so long. */
export const RETRY_MS = 5000

const log = createLogger('Scene3DModels')

/** The models and primitives of the scene; what was read serves every layer that shows it. */
export class ModelStore {
  readonly group = new Group()
  private readonly resources = new Map<string, HeldResource>()
  private readonly instances = new Map<string, ModelInstance>()
  private readonly transcoder: TextureTranscoder
  private frame = 0

  constructor(private readonly engine: WebGPURenderer) {
    this.transcoder = new TextureTranscoder(engine)
  }

  /** Reads what is still missing. A file that can't be read fails a strict render, and is left out of others. */
  async prepare(models: readonly SceneModel[], strict: boolean): Promise<void> {
    this.frame++
    for (const model of models) {
      const held = this.resourceOf(model)
      held.lastUse = this.frame
      const resource = await held.loading
      if (!resource && strict) {
        throw new Scene3DAssetError('model', 'a model layer', model.mediaId, held.problem ?? 'is missing')
      }
      const instance = this.instances.get(model.key)
      // The instance stays as long as its resource is the same. A reloaded file replaces it, and a
      // failed one removes it.
      if (instance?.resource === resource) continue
      instance?.dispose()
      this.instances.delete(model.key)
      if (resource) this.instances.set(model.key, this.createInstance(model.key, resource))
    }
    this.dropUnused()
  }

  place(
    models: readonly SceneModel[],
    lookOf: (model: SceneModel) => SurfaceShading,
    lightOf: (id: string) => Light,
  ): void {
    // Starting from empty takes out models that are not in this list.
    this.group.clear()
    for (const model of models) {
      const instance = this.instances.get(model.key)
      if (!instance) continue
      instance.update(model, lookOf(model), lightOf)
      this.group.add(instance.root)
    }
  }

  /**
   * `orders` runs parallel to `models`; a model without an instance is passed over.
   */
  setOrders(models: readonly SceneModel[], orders: readonly number[]): void {
    for (const [index, { key }] of models.entries()) this.instances.get(key)?.setOrder(orders[index]!)
  }

  forgetLight(lightId: string): void {
    for (const instance of this.instances.values()) instance.forgetLight(lightId)
  }

  /**
   * The same string is looked up as layer key and as media id, so the file is released only for
   * callers that use one string for both.
   */
  drop(key: string): void {
    this.instances.get(key)?.dispose()
    this.instances.delete(key)
    const held = this.resources.get(key)
    this.resources.delete(key)
    // The read may still be under way, so the disposal waits for it.
    held?.loading.then((resource) => resource?.dispose())
  }

  private createInstance(key: string, resource: ModelResource): ModelInstance {
    // The callback refers to `instance` before it is assigned, hence the written-out type. It must
    // not be called until the constructor has returned.
    const instance: ModelInstance = new ModelInstance(
      this.engine,
      resource,
      noteDrawnModel(key, () => instance.posedShape()),
    )
    return instance
  }

  private resourceOf(model: SceneModel): HeldResource {
    const held = this.resources.get(model.mediaId)
    // A model that names no source keeps what is held. A different source loads anew, and the old
    // resource is freed.
    if (held && (!model.src || model.src === held.src)) return held
    const loaded = this.load(model)
    held?.loading.then((resource) => resource?.dispose())
    return loaded
  }

  private load({ mediaId, src, primitive, size }: SceneModel): HeldResource {
    // Being async, it turns its own throws into rejections too, so a single `catch` handles every
    // failure.
    const read = async () => {
      if (primitive) return createPrimitive(primitive, size)
      if (!src) throw new Error('it has no file this session')
      return loadModelResource(src, this.transcoder)
    }
    const held: HeldResource = {
      loading: read().catch((error: unknown) => {
        held.problem = `could not be read: ${error instanceof Error ? error.message : error}`
        log.warn('A model is left out of the scene', error)
        setTimeout(() => {
          // By then another load may have taken this id, and that one must stay. Until the entry
          // is removed, `prepare` keeps getting null and does not read again.
          if (this.resources.get(mediaId) === held) this.resources.delete(mediaId)
        }, RETRY_MS)
        return null
      }),
      src,
      lastUse: this.frame,
    }
    this.resources.set(mediaId, held)
    return held
  }

  private dropUnused(): void {
    for (const [mediaId, { lastUse, loading }] of this.resources) {
      // A resource last used in frame 60 survives frame 300 and is dropped in frame 301.
      if (this.frame - lastUse <= KEPT_FRAMES) continue
      this.resources.delete(mediaId)
      loading.then((resource) => {
        // Instances on the resource go first, as they draw with what it is about to free.
        for (const [key, instance] of this.instances) {
          if (instance.resource !== resource) continue
          instance.dispose()
          this.instances.delete(key)
        }
        resource?.dispose()
      })
    }
  }
}
