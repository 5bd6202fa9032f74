import { createEngine } from './engine'
import type { Scene3DPass, SceneRender } from './load-pass'
import type { Scene3DRenderRequest } from './records'
import { SceneHost } from './scene-host'

/** Renders one after the other, as they share the engine's scene. */
export class DeviceScenePass implements Scene3DPass {
  private last: Promise<unknown> = Promise.resolve()
  private users = 0

  private constructor(private readonly host: SceneHost) {}

  static async create(device: GPUDevice): Promise<DeviceScenePass> {
    return new DeviceScenePass(new SceneHost(device, await createEngine(device)))
  }

  /** The pass lives as long as its device; without users it holds no pictures. */
  use(): { release(): void } {
    this.users++
    return {
      release: () => {
        this.users--
        void this.exclusive(async () => {
          if (this.users === 0) this.host.freePictures()
        })
      },
    }
  }

  render(request: Scene3DRenderRequest): Promise<SceneRender> {
    return this.exclusive(() => this.host.render(request))
  }

  dropModel(key: string): void {
    void this.exclusive(async () => this.host.dropModel(key))
  }

  private exclusive<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.last.then(work)
    this.last = result.catch(() => {})
    return result
  }
}
