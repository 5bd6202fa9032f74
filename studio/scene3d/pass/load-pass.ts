import { createLogger } from '@/base/logger'
import type { Scene3DRenderRequest } from './records'

export interface SceneRender {
  /** Comes only without an output canvas, and is then the caller's to destroy. */
  texture?: GPUTexture
  /** A preview that nobody hurries would look better. */
  isDraft?: boolean
}

/** Draws 3D scenes on one GPU device; all renders of the device share it. */
export interface Scene3DPass {
  use(): { release(): void }
  render(request: Scene3DRenderRequest): Promise<SceneRender>
  dropModel(key: string): void
}

const log = createLogger('Scene3DPass')

const passes = new WeakMap<GPUDevice, Promise<Scene3DPass | null>>()

/** One pass a device; null, for good, when it could not start. */
export function loadScene3DPass(device: GPUDevice): Promise<Scene3DPass | null> {
  const known = passes.get(device)
  if (known) return known
  const loading = importPass()
    .then(({ DeviceScenePass }) => DeviceScenePass.create(device))
    .catch((error: unknown) => {
      log.warn('The 3D pass could not start; 3D runs draw on the classic route', error)
      return null
    })
  passes.set(device, loading)
  return loading
}

/** Only fetches the code. */
export async function preloadScene3DPass(): Promise<void> {
  await importPass()
}

const importPass = () => import('./device-pass')
