import type { Scene3DSettings } from '@/document/records'

type ScenePatch = { [Field in keyof Scene3DSettings]?: Scene3DSettings[Field] | null }

/** A composition's own settings over the project's; a null of its own switches off what the project turns on. */
export function effectiveScene3d(
  own: Scene3DSettings | undefined,
  project: Scene3DSettings | undefined,
): Scene3DSettings {
  return { ...project, ...own }
}

/** The settings with those of the patch; a null clears its field. */
export function mergeScene3d(settings: Scene3DSettings, patch: ScenePatch): Scene3DSettings {
  const { bloom, ambientOcclusion } = patch
  const merged: ScenePatch = {
    ...settings,
    ...patch,
    ...(bloom && { bloom: { ...settings.bloom, ...bloom } }),
    ...(ambientOcclusion && { ambientOcclusion: { ...settings.ambientOcclusion, ...ambientOcclusion } }),
  }
  return Object.fromEntries(Object.entries(merged).filter(([, value]) => value != null))
}
