import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { LightOptions, Scene3DSettings } from '@/document/records'

type Environment = Scene3DSettings['environment']

/** Surroundings are named as those of a light. */
export type ScenePatch = Omit<Scene3DSettings, 'environment'> & Pick<LightOptions, 'environment'>

/** A composition's own settings over the project's; a null of its own switches off what the project turns on. */
export function effectiveScene3d(
  own: Scene3DSettings | undefined,
  project: Scene3DSettings | undefined,
): Scene3DSettings {
  return { ...project, ...own }
}

/** The settings with those of the patch; a null clears its field. */
export function mergeScene3d(settings: Scene3DSettings, patch: ScenePatch): Scene3DSettings {
  const { bloom, ambientOcclusion, environment } = patch
  const merged = {
    ...settings,
    ...patch,
    environment: environment ? mergeEnvironment(settings.environment, environment) : settings.environment,
    ...(bloom && { bloom: { ...settings.bloom, ...bloom } }),
    ...(ambientOcclusion && { ambientOcclusion: { ...settings.ambientOcclusion, ...ambientOcclusion } }),
  }
  return Object.fromEntries(Object.entries(merged).filter(([, value]) => value != null))
}

function mergeEnvironment(
  current: Environment,
  { assetId, preset, ...background }: NonNullable<LightOptions['environment']>,
): Environment {
  const source = assetId
    ? ({ kind: 'asset', mediaId: assetId } as const)
    : preset || !current
      ? ({ kind: 'preset', preset: preset ?? 'studio' } as const)
      : current.source
  return { ...current, ...withoutGaps(background), source }
}
