import { isRecord } from '@quobrix/agent-core/plain-data'
import { createLogger } from '@/base/logger'
import type { EffectEntry, Project, TimelineItem } from '../records'
import { isNumber } from '../values/stored-fields'
import { convertClipCaptions } from './legacy-captions'
import { cutsToOverlaps, overlapsToCuts } from './legacy-transitions'
import { changeTimelines } from './stored-timelines'

interface MigrationStep {
  /** The version that a project has after it. */
  version: number
  migrate(project: Project): Project
}

export interface MigrationResult {
  project: Project
  appliedMigrations: number[]
  fromVersion: number
}

export const CURRENT_SCHEMA_VERSION = 63

const log = createLogger('ProjectMigrations')

/**
 * Ascending. Only the first may run on its own version alone; the others find what they mend by its form, so they
 * serve every older project.
 */
const MIGRATIONS: readonly MigrationStep[] = [
  { version: 2, migrate: cutsToOverlaps },
  { version: 61, migrate: overlapsToCuts },
  { version: 62, migrate: colorsToGradientMaps },
  { version: CURRENT_SCHEMA_VERSION, migrate: convertClipCaptions },
]

/** Lifts an older record step by step; one of this or a newer version comes back as it is. */
export function runProjectMigrations(record: Project): MigrationResult {
  const fromVersion = storedSchemaVersion(record)
  if (fromVersion >= CURRENT_SCHEMA_VERSION) return { project: record, appliedMigrations: [], fromVersion }
  const steps = MIGRATIONS.filter(({ version }) => version > fromVersion)
  let project = record
  for (const { version, migrate } of steps) {
    try {
      project = migrate(project)
    } catch (error) {
      log.error(`Migration v${version} failed:`, error)
      throw new Error(`Failed to migrate project from v${fromVersion} to v${version}: ${error}`, {
        cause: error,
      })
    }
  }
  return {
    project: { ...project, schemaVersion: CURRENT_SCHEMA_VERSION },
    appliedMigrations: steps.map(({ version }) => version),
    fromVersion,
  }
}

/** A record without a version is of the first. */
export function storedSchemaVersion({ schemaVersion }: { schemaVersion?: unknown }): number {
  return isNumber(schemaVersion) && schemaVersion >= 1 ? Math.floor(schemaVersion) : 1
}

/** Gradient maps held three colours before they had presets. */
function colorsToGradientMaps(project: Project): Project {
  return changeTimelines(project, (timeline) => ({
    items: timeline.items.map((item) => {
      if (!Array.isArray(item.effects)) return item
      const effects = item.effects.map(withGradientStops)
      return effects.some((entry, at) => entry !== item.effects?.[at])
        ? ({ ...item, effects } as TimelineItem)
        : item
    }),
  }))
}

function withGradientStops(entry: EffectEntry): EffectEntry {
  if (!isRecord(entry) || !isRecord(entry.effect)) return entry
  const { type, gpuEffectType, params } = entry.effect
  if (type !== 'gpu-effect' || gpuEffectType !== 'gpu-gradient-map' || !isRecord(params)) return entry
  if ('preset' in params || 'customStops' in params) return entry
  const { shadowColor, midColor, highlightColor, mix } = params
  const customStops = [
    typeof shadowColor === 'string' ? shadowColor : '#241634',
    typeof midColor === 'string' ? midColor : '#c2456b',
    typeof highlightColor === 'string' ? highlightColor : '#ffd9a0',
  ].join(', ')
  return {
    ...entry,
    effect: { type, gpuEffectType, params: { preset: 'custom', customStops, mix: isNumber(mix) ? mix : 1 } },
  }
}
