import { clamp } from '@/base/clamp'
import type { ImportedFontRecord, TextItem } from '@/document/records'
import { fontWeights } from '@/document/values/text-spans'
import { isSwitchable } from './feature-tables'
import { FONT_FAMILIES } from './font-families'
import { knownFeaturesOf } from './font-features'
import { FONT_FILE_FACTS } from './font-file-facts'
import { embeddedFontFaces } from './project-faces'
import { SELF_HOSTED_FAMILIES, type SelfHostedSource } from './self-hosted-families'

export interface FontCatalogEntry {
  value: string
  label: string
  /** The CSS name, the same text as `value`. */
  family: string
  weights: number[]
  /** Only upright when absent. */
  styles?: ('normal' | 'italic')[]
  /** Absent where the web font service has the files. */
  source?: SelfHostedSource
}

export interface FontAxis {
  tag: string
  min: number
  max: number
}

export interface FontOptions {
  features: string[]
  axes: FontAxis[]
}

export interface FontRequestIssue {
  field: 'features' | 'axes'
  tag: string
  offered: string[]
  message: string
}

interface FontSettings {
  fontFeatures?: Record<string, number>
  fontAxes?: Record<string, number>
}

/** What practically every family has, to offer while its files were not read. */
const COMMON_FEATURES = ['kern', 'liga']

const STYLES: Record<string, FontCatalogEntry['styles']> = {
  Junicode: ['normal', 'italic'],
  'STIX Two Text': ['normal', 'italic'],
  Feroniapi: ['italic'],
}

const entries = new Map(
  FONT_FAMILIES.map(([family, weights]): [string, FontCatalogEntry] => {
    const styles = STYLES[family]
    const source = SELF_HOSTED_FAMILIES[family]
    const entry = { value: family, label: family, family, weights }
    return [family, { ...entry, ...(styles && { styles }), ...(source && { source }) }]
  }),
)

/** Every family that a project can use without importing a file, in the order of the font picker. */
export const fontCatalogue: readonly FontCatalogEntry[] = [...entries.values()].filter(
  ({ source }) => source?.faces.length !== 0,
)

/** The catalogue's entry, or one made for a family that it lacks; no name means the default family. */
export function fontEntryOf(family: string): FontCatalogEntry {
  const name = family.trim() || 'Inter'
  return entries.get(name) ?? { value: name, label: name, family: name, weights: [400, 700] }
}

export function isCatalogueFamily(family: string): boolean {
  return fontCatalogue.some((entry) => entry.value === family)
}

/**
 * The switchable features and the axes of a catalogue or imported family. More features can come to light with
 * the family's files, which is told like their load.
 */
export function fontOptionsOf(family: string): FontOptions {
  return { features: [...(featuresOf(family) ?? COMMON_FEATURES)], axes: axesOf(family) }
}

/** What the text shows on the axis while nothing animates it. */
export function fontAxisValue(
  { fontAxes, fontWeight }: Pick<TextItem, 'fontAxes' | 'fontWeight'>,
  { tag, min, max }: FontAxis,
): number {
  const initial = tag === 'wght' ? fontWeights[fontWeight ?? 'normal'] : tag === 'wdth' ? 100 : 0
  return fontAxes?.[tag] ?? clamp(initial, min, max)
}

/** True as well for a catalogue family whose files were not read: only they can tell. */
export function mayHaveFeature(family: string, tag: string): boolean {
  return featuresOf(family)?.includes(tag) ?? true
}

export type FontFeatureGroup = 'Ligatures' | 'Numbers' | 'Capitals' | 'Alternates' | 'Spacing' | 'Other'

const FEATURE_GROUPS: readonly (readonly [group: FontFeatureGroup, tags: RegExp])[] = [
  ['Ligatures', /^(liga|dlig|hlig|clig|calt)$/],
  ['Numbers', /^(lnum|onum|pnum|tnum|frac|afrc|numr|dnom|zero|ordn|sups|subs|sinf)$/],
  ['Capitals', /^(smcp|c2sc|pcap|c2pc|unic|case|cpsp|titl)$/],
  ['Alternates', /^(salt|swsh|cswh|hist|aalt|rand|ornm|ss\d\d|cv\d\d)$/],
  ['Spacing', /^(kern|halt|palt|vhal|vpal|hwid|fwid|pwid)$/],
]

/** The features as an editor lists them, groups without any left out. */
export function groupFontFeatures(tags: readonly string[]): { group: FontFeatureGroup; tags: string[] }[] {
  const groups = FEATURE_GROUPS.map(([group, pattern]) => ({
    group,
    tags: tags.filter((tag) => pattern.test(tag)),
  }))
  const others = tags.filter((tag) => !FEATURE_GROUPS.some(([, pattern]) => pattern.test(tag)))
  return [...groups, { group: 'Other' as const, tags: others }].filter((group) => group.tags.length > 0)
}

/** The first thing that the family lacks, features before axes. */
export function checkFontRequest(
  family: string,
  request: { features?: Record<string, number>; axes?: Record<string, number> },
): FontRequestIssue | null {
  const { features, axes } = fontOptionsOf(family)
  const missing = Object.keys(request.features ?? {}).find((tag) => !mayHaveFeature(family, tag))
  if (missing) {
    return {
      field: 'features',
      tag: missing,
      offered: features,
      message: `${family} has no ${missing} feature. Its features: ${listOf(features)}.`,
    }
  }
  const offered = axes.map((axis) => axis.tag)
  for (const [tag, value] of Object.entries(request.axes ?? {})) {
    const axis = axes.find((candidate) => candidate.tag === tag)
    const message = !axis
      ? `${family} has no ${tag} axis. Its axes: ${listOf(offered)}.`
      : value < axis.min || value > axis.max
        ? `${family}'s ${tag} axis runs from ${axis.min} to ${axis.max}.`
        : null
    if (message) return { field: 'axes', tag, offered, message }
  }
  return null
}

/** What of these settings the family offers, for a text that takes another family. */
export function reconcileFontFeatures(family: string, style: FontSettings): FontSettings {
  const kept = Object.entries(style.fontFeatures ?? {}).filter(([tag]) => mayHaveFeature(family, tag))
  const moved = axesOf(family).flatMap(({ tag, min, max }) => {
    const value = style.fontAxes?.[tag]
    return value === undefined ? [] : [[tag, Math.min(max, Math.max(min, value))] as const]
  })
  return {
    ...(kept.length > 0 && { fontFeatures: Object.fromEntries(kept) }),
    ...(moved.length > 0 && { fontAxes: Object.fromEntries(moved) }),
  }
}

/** Null while nobody can know them. */
function featuresOf(family: string): readonly string[] | null {
  const imported = importedFaces(family)
  if (imported.length > 0) {
    const tags = imported.flatMap((face) => face.features?.map(({ tag }) => tag) ?? [])
    return [...new Set(tags)].filter(isSwitchable)
  }
  return knownFeaturesOf(family) ?? (entries.has(family) ? null : [])
}

/** The font service hands out files with no more axes than were asked for, so the table alone tells them. */
function axesOf(family: string): FontAxis[] {
  const imported = importedFaces(family)
  if (imported.length > 0) return widestAxes(imported.flatMap((face) => face.axes ?? []))
  return Object.entries(FONT_FILE_FACTS[family]?.axes ?? {}).map(([tag, [min, max]]) => ({ tag, min, max }))
}

function importedFaces(family: string): ImportedFontRecord[] {
  return embeddedFontFaces().filter((face) => face.family === family)
}

function widestAxes(axes: readonly FontAxis[]): FontAxis[] {
  const widest = new Map<string, FontAxis>()
  for (const { tag, min, max } of axes) {
    const known = widest.get(tag)
    widest.set(tag, { tag, min: Math.min(min, known?.min ?? min), max: Math.max(max, known?.max ?? max) })
  }
  return [...widest.values()]
}

function listOf(tags: readonly string[]): string {
  return tags.join(', ') || 'none'
}
