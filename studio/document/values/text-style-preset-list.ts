/*
 * Holds the title designs as plain data, together with the token names and line shapes they are
 * written in. The tokens stand for sizes, spacing, radii, tracking and shadows;
 * text-style-presets.ts turns them into numbers for a given canvas and scale. Small helpers fill
 * in what eyebrows and subtitles have in common, so that an entry names only what sets it apart. A
 * design is found by its id, and its lines run eyebrow, title, subtitle, with absent ones left
 * out.
 */
import type { FontWeightName, TextStroke } from '../records'

/**
 * A share of the canvas's short side with a floor in px: `title` on 1920 × 1080 gives max(56,
 * 0.085 × 1080) = 91.8, rounded to 92. `badge` also turns balanced wrapping off, so this choice
 * decides more than the size.
 */
export type SizeToken = 'badge' | 'title' | 'display'
/**
 * Written from the smallest to the largest. A new name needs its entry in the `SPACING` record
 * too, or that record no longer compiles; the other token types are bound to their tables in the
 * same way.
 */
export type SpacingToken = 'sm' | 'badge' | 'md' | 'lg' | 'xl' | 'quote'
/**
 * `pill` stands apart: it becomes a fixed 999 that no scale changes, while the others are shares
 * of the canvas's short side.
 */
export type RadiusToken = 'none' | 'sm' | 'md' | 'lg' | 'pill'
/**
 * Stands for px between -1 and 4 that grow with the scale but not with the canvas or the font
 * size.
 */
export type TrackingToken = 'tight' | 'normal' | 'wide' | 'badge' | 'cinematic'
/**
 * Gives the offset and the blur; the colour comes from the design. `glow` has no offset, so it
 * spreads evenly around the letters.
 */
export type ShadowToken = 'sm' | 'md' | 'lg' | 'xl' | 'glow'

/** A line above or below the title; its size is a share of the title's, never below `smallest` px. */
export interface DesignLine {
  /**
   * Sample words, kept to one line: the samples are joined and split again at line breaks, so a
   * break in here would push the words after it into the wrong looks.
   */
  text: string
  smallest: number
  /**
   * Taken of the title's final font size: 0.28 of 92 px gives 26. Of a 40 px title it would give
   * 11, and a `smallest` of 16 wins.
   */
  share: number
  fontWeight: FontWeightName
  color: string
  /**
   * A plain number that goes into the span as it stands, not a `TrackingToken`.
   */
  letterSpacing?: number
  fontFamily?: string
  fontStyle?: 'normal'
}

/** A designed title with its sample words. */
export interface TextStylePreset {
  /**
   * Stored in the layer as `textStylePresetId` and used in the translation key of the sample
   * words. Renaming one leaves layers that carry the old id without the looks of their lines. It
   * has to be unique, because the lookup stops at the first match.
   */
  id: string
  /**
   * Also becomes the label of a new layer; applying the design to an existing layer leaves that
   * layer's label alone.
   */
  label: string
  /** Essential when absent. */
  category?: 'broadcast' | 'editorial' | 'launch' | 'social'
  /** Where a new layer stands; in the middle when absent. */
  place?: 'low'
  title: string
  /**
   * Its presence alone gives the title a span of its own, even without other lines: `badge` gets
   * one span this way, while `clean-title` gets none.
   */
  titleStyle?: { fontWeight?: FontWeightName; fontStyle?: 'italic'; letterSpacing?: number }
  /**
   * Comes first, so the title is the second line where this is set and the first where it isn't.
   */
  eyebrow?: DesignLine
  /**
   * As the last look, it also serves lines beyond those of the design: three lines set in
   * `lower-third` look like title, subtitle, subtitle.
   */
  subtitle?: DesignLine
  fontFamily: string
  fontWeight: FontWeightName
  size: SizeToken
  /**
   * Applied after the floor of the size token, so it can go below it: on a canvas with a short
   * side of 500 px, `badge` gives 24, is raised to 32, and times 0.8 ends at 26.
   */
  sizeMultiplier?: number
  color: string
  backgroundColor?: string
  backgroundRadius?: RadiusToken
  /**
   * Centred when absent.
   */
  textAlign?: 'left' | 'center' | 'right'
  /**
   * 0.98 when absent.
   */
  lineHeight?: number
  letterSpacing?: TrackingToken
  /**
   * `sm` when absent, so a design without a background has padding as well.
   */
  textPadding?: SpacingToken
  textShadow?: { token: ShadowToken; color: string }
  /**
   * The width is multiplied by the scale but doesn't depend on the size of the canvas.
   */
  stroke?: TextStroke
}

/**
 * Has no parameter for other fields; a design that wants a different weight or font spreads the
 * result and overrides it, as `headline-stack` does.
 */
const eyebrow = (text: string, smallest: number, share: number, color: string): DesignLine => ({
  text,
  smallest,
  share,
  fontWeight: 'bold',
  color,
  letterSpacing: 2,
})

/**
 * `more` is spread last and so beats the defaults: `breaking-update` turns `medium` into
 * `semibold` with it.
 */
const subtitle = (
  text: string,
  smallest: number,
  share: number,
  color: string,
  more: Partial<DesignLine> = {},
): DesignLine => ({ text, smallest, share, fontWeight: 'medium', color, ...more })

/** The lines of designs that name none of their own. */
const accentEyebrow = (text: string, accent: string): DesignLine => ({
  ...eyebrow(text, 16, 0.28, accent),
  fontStyle: 'normal',
  letterSpacing: 1.6,
})

/**
 * The floor is fixed at 18 px and only the share can be chosen: under a 92 px title the default
 * gives 40 px, and a share of 0.4 gives 37.
 */
const accentSubtitle = (text: string, accent: string, share = 0.44): DesignLine =>
  subtitle(text, 18, share, accent, { fontStyle: 'normal', letterSpacing: 0.6 })

/**
 * Designs without a category come first, then the others grouped by theirs. Fields left out here
 * are meant to be left out: applied to a layer, a design without a background, shadow or stroke
 * removes the one that was there. The fill of `outline` is fully transparent, so it needs its
 * stroke to be seen at all.
 */
export const textStylePresets: readonly TextStylePreset[] = [
  {
    id: 'clean-title',
    label: 'Clean title',
    title: 'Your title',
    fontFamily: 'Inter',
    fontWeight: 'bold',
    size: 'title',
    color: '#ffffff',
    letterSpacing: 'tight',
    textShadow: { token: 'sm', color: '#00000066' },
  },
  {
    id: 'bold-statement',
    label: 'Bold statement',
    title: 'SAY IT LOUD',
    fontFamily: 'Archivo Black',
    fontWeight: 'normal',
    size: 'display',
    color: '#ffffff',
    letterSpacing: 'tight',
    lineHeight: 0.92,
  },
  {
    id: 'serif-title',
    label: 'Serif title',
    title: 'A quiet opening',
    fontFamily: 'Instrument Serif',
    fontWeight: 'normal',
    size: 'display',
    color: '#f5efe4',
    lineHeight: 1,
  },
  {
    id: 'title-subtitle',
    label: 'Title and subtitle',
    title: 'Main title',
    subtitle: accentSubtitle('Supporting detail', '#b8c2cc'),
    fontFamily: 'Inter',
    fontWeight: 'bold',
    size: 'title',
    color: '#ffffff',
    lineHeight: 1.08,
  },
  {
    id: 'label-bar',
    label: 'Label on a bar',
    title: 'Label',
    fontFamily: 'Inter',
    fontWeight: 'semibold',
    size: 'badge',
    color: '#111417',
    backgroundColor: '#ffffff',
    backgroundRadius: 'sm',
    textPadding: 'sm',
  },
  {
    id: 'outline',
    label: 'Outline',
    title: 'OUTLINE',
    fontFamily: 'Montserrat',
    fontWeight: 'bold',
    size: 'display',
    color: '#ffffff00',
    letterSpacing: 'wide',
    stroke: { width: 3, color: '#ffffff' },
  },
  {
    id: 'speaker-card',
    label: 'Speaker card',
    category: 'broadcast',
    place: 'low',
    title: 'Maya Chen',
    titleStyle: { fontWeight: 'bold' },
    subtitle: subtitle('Product Designer', 20, 0.44, '#aab6b2'),
    fontFamily: 'DM Sans',
    fontWeight: 'bold',
    size: 'badge',
    sizeMultiplier: 1.1,
    color: '#ffffff',
    backgroundColor: '#101715e6',
    backgroundRadius: 'md',
    textAlign: 'left',
    lineHeight: 1.15,
    textPadding: 'xl',
  },
  {
    id: 'lower-third',
    label: 'Lower third',
    category: 'broadcast',
    place: 'low',
    title: 'Name Surname',
    titleStyle: { fontWeight: 'bold' },
    subtitle: subtitle('Role or subtitle', 22, 0.54, '#b8beb9'),
    fontFamily: 'Inter',
    fontWeight: 'bold',
    size: 'badge',
    color: '#ffffff',
    textAlign: 'left',
    lineHeight: 1.18,
    textPadding: 'lg',
    textShadow: { token: 'md', color: '#000000a6' },
  },
  {
    id: 'breaking-update',
    label: 'Breaking update',
    category: 'broadcast',
    place: 'low',
    title: 'Story headline',
    eyebrow: eyebrow('BREAKING', 16, 0.28, '#ef6b73'),
    subtitle: subtitle('Developing now', 20, 0.38, '#e8c96f', { fontWeight: 'semibold' }),
    fontFamily: 'Barlow Condensed',
    fontWeight: 'bold',
    size: 'title',
    color: '#ffffff',
    backgroundColor: '#14161ce6',
    backgroundRadius: 'sm',
    textAlign: 'left',
    lineHeight: 1.04,
    textPadding: 'xl',
  },
  {
    id: 'scoreboard',
    label: 'Scoreboard',
    category: 'broadcast',
    title: '3 : 1',
    eyebrow: accentEyebrow('FULL TIME', '#ffd166'),
    subtitle: accentSubtitle('Home – Away', '#d5dbe1', 0.4),
    fontFamily: 'Rajdhani',
    fontWeight: 'bold',
    size: 'display',
    color: '#ffffff',
    backgroundColor: '#0b1f3ae6',
    backgroundRadius: 'md',
    textPadding: 'lg',
  },
  {
    id: 'quote',
    label: 'Quote',
    category: 'editorial',
    title: '“Words worth keeping.”',
    titleStyle: { fontStyle: 'italic' },
    subtitle: subtitle('Attribution', 18, 0.4, '#b9b3aa', { fontStyle: 'normal', letterSpacing: 0.8 }),
    fontFamily: 'Playfair Display',
    fontWeight: 'medium',
    size: 'title',
    sizeMultiplier: 0.85,
    color: '#f7f2ea',
    lineHeight: 1.16,
    textPadding: 'quote',
  },
  {
    id: 'headline-stack',
    label: 'Headline stack',
    category: 'editorial',
    title: 'The headline goes here',
    eyebrow: { ...eyebrow('TOP STORY', 16, 0.3, '#d7ff3f'), fontWeight: 'semibold' },
    subtitle: subtitle('Subhead', 20, 0.42, '#b9bfba'),
    fontFamily: 'Archivo',
    fontWeight: 'bold',
    size: 'title',
    color: '#ffffff',
    textAlign: 'left',
    lineHeight: 1.02,
    letterSpacing: 'tight',
  },
  {
    id: 'chapter',
    label: 'Chapter',
    category: 'editorial',
    title: 'The beginning',
    eyebrow: accentEyebrow('CHAPTER ONE', '#c9a86a'),
    subtitle: accentSubtitle('Where it all started', '#c9c2b6', 0.4),
    fontFamily: 'Fraunces',
    fontWeight: 'semibold',
    size: 'title',
    color: '#fffaf0',
    lineHeight: 1.1,
  },
  {
    id: 'cinematic',
    label: 'Cinematic',
    category: 'editorial',
    title: 'A FILM BY',
    fontFamily: 'Cormorant Garamond',
    fontWeight: 'medium',
    size: 'title',
    color: '#f2ead9',
    letterSpacing: 'cinematic',
    textShadow: { token: 'xl', color: '#00000080' },
  },
  {
    id: 'launch-stack',
    label: 'Launch stack',
    category: 'launch',
    title: 'New collection',
    eyebrow: { ...eyebrow('NOW LIVE', 16, 0.26, '#d7ff3f'), fontFamily: 'Hubot Sans' },
    subtitle: subtitle('Shop the drop', 20, 0.4, '#c1cabd', { fontFamily: 'Hubot Sans' }),
    fontFamily: 'Hubot Sans Condensed',
    fontWeight: 'bold',
    size: 'display',
    color: '#ffffff',
    lineHeight: 0.94,
  },
  {
    id: 'event-card',
    label: 'Event card',
    category: 'launch',
    title: 'Launch party',
    eyebrow: eyebrow('LIVE', 18, 0.28, '#ef6b73'),
    subtitle: subtitle('Friday 8 PM', 22, 0.38, '#a8c8ff', { fontWeight: 'semibold', letterSpacing: 1 }),
    fontFamily: 'Sora',
    fontWeight: 'bold',
    size: 'title',
    color: '#ffffff',
    backgroundColor: '#141a2be6',
    backgroundRadius: 'lg',
    lineHeight: 1.08,
    textPadding: 'xl',
  },
  {
    id: 'price-tag',
    label: 'Price tag',
    category: 'launch',
    title: '$29',
    subtitle: accentSubtitle('This week only', '#1f2a16'),
    fontFamily: 'Poppins',
    fontWeight: 'bold',
    size: 'display',
    color: '#12180d',
    backgroundColor: '#c8f169',
    backgroundRadius: 'lg',
    textPadding: 'lg',
  },
  {
    id: 'badge',
    label: 'Badge',
    category: 'social',
    title: 'NEW',
    titleStyle: { letterSpacing: 2 },
    fontFamily: 'Inter',
    fontWeight: 'bold',
    size: 'badge',
    sizeMultiplier: 0.8,
    color: '#ffffff',
    backgroundColor: '#e5484d',
    backgroundRadius: 'pill',
    letterSpacing: 'badge',
    textPadding: 'badge',
  },
  {
    id: 'sticker',
    label: 'Sticker',
    category: 'social',
    title: 'Wait for it',
    fontFamily: 'Poppins',
    fontWeight: 'bold',
    size: 'title',
    color: '#111111',
    backgroundColor: '#ffffff',
    backgroundRadius: 'md',
    lineHeight: 1.12,
    textPadding: 'md',
  },
  {
    id: 'pop-outline',
    label: 'Pop with outline',
    category: 'social',
    title: 'WOW',
    fontFamily: 'Anton',
    fontWeight: 'normal',
    size: 'display',
    color: '#ffe14d',
    letterSpacing: 'wide',
    stroke: { width: 6, color: '#111111' },
    textShadow: { token: 'lg', color: '#00000099' },
  },
  {
    id: 'neon',
    label: 'Neon',
    category: 'social',
    title: 'Open late',
    fontFamily: 'Quicksand',
    fontWeight: 'bold',
    size: 'title',
    color: '#fdf4ff',
    textShadow: { token: 'glow', color: '#ff4fd8' },
  },
  {
    id: 'handwritten',
    label: 'Handwritten',
    category: 'social',
    title: 'a little note',
    fontFamily: 'Caveat',
    fontWeight: 'bold',
    size: 'display',
    color: '#ffffff',
    textShadow: { token: 'sm', color: '#00000080' },
  },
]
