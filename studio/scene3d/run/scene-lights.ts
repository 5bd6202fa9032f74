/*
 * Puts together the lights that a scene is drawn with: those of its resolver, and one made from
 * the environment settings if none of them is an environment. Each is copied, with the source of
 * its asset filled in.
 */
import type { Scene3DSettings } from '@/document/records'
import type { SceneLight } from '../pass/records'
import type { Scene3DResolver } from '../placement/scene-resolver'
import { surroundingLight } from '../placement/surrounding-light'

/** All that lights the scene. The surroundings of its settings stay away while a light layer brings others. */
export function sceneLights(
  scene: Scene3DResolver,
  { environment }: Scene3DSettings,
  { srcOf, showsSurroundings }: { srcOf(mediaId: string): string | undefined; showsSurroundings: boolean },
): SceneLight[] {
  // A copy, as the push below would otherwise grow the resolver's own array.
  const lights = [...scene.lights()]
  if (environment && !lights.some(({ lightType }) => lightType === 'environment')) {
    const { source, ...background } = environment
    const picture = source.kind === 'asset' ? { assetId: source.mediaId } : { preset: source.preset }
    lights.push(surroundingLight('surroundings', { ...picture, ...background }))
  }
  // While the surroundings are hidden, even a light without an environment gets one, holding just
  // the hidden background.
  return lights.map((light) => {
    const { assetId } = light.environment ?? {}
    return {
      ...light,
      ...(assetId && { src: srcOf(assetId) }),
      ...(!showsSurroundings && { environment: { ...light.environment, background: 'hidden' } }),
    }
  })
}
