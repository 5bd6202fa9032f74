/*
 * Ties the two bundled families to their font files, one face for each subset of letters. The
 * `?url` imports give the address of a file and the JSON imports give the characters that each
 * subset covers; the helpers at the end join the two into a face. They are function declarations,
 * so the table can call them above the place where they stand.
 */
import instrumentSansLatinExt from '@fontsource-variable/instrument-sans/files/instrument-sans-latin-ext-standard-normal.woff2?url'
import instrumentSansLatin from '@fontsource-variable/instrument-sans/files/instrument-sans-latin-standard-normal.woff2?url'
import instrumentSansRanges from '@fontsource-variable/instrument-sans/unicode.json'
import interCyrillicExt from '@fontsource-variable/inter/files/inter-cyrillic-ext-wght-normal.woff2?url'
import interCyrillic from '@fontsource-variable/inter/files/inter-cyrillic-wght-normal.woff2?url'
import interGreekExt from '@fontsource-variable/inter/files/inter-greek-ext-wght-normal.woff2?url'
import interGreek from '@fontsource-variable/inter/files/inter-greek-wght-normal.woff2?url'
import interLatinExt from '@fontsource-variable/inter/files/inter-latin-ext-wght-normal.woff2?url'
import interLatin from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import interVietnamese from '@fontsource-variable/inter/files/inter-vietnamese-wght-normal.woff2?url'
import interRanges from '@fontsource-variable/inter/unicode.json'
import type { FaceSource } from './face-sources'

/** Drawn where a family can't be had. */
export const DEFAULT_FONT_FAMILY = 'Inter'

/** The families that come with the product and need no network. */
export const SHIPPED_FACES: Readonly<Record<string, readonly FaceSource[]>> = {
  Inter: [
    interFace(interLatin, interRanges.latin),
    interFace(interLatinExt, interRanges['latin-ext']),
    interFace(interCyrillic, interRanges.cyrillic),
    interFace(interCyrillicExt, interRanges['cyrillic-ext']),
    interFace(interGreek, interRanges.greek),
    interFace(interGreekExt, interRanges['greek-ext']),
    interFace(interVietnamese, interRanges.vietnamese),
  ],
  'Instrument Sans': [
    face(instrumentSansLatin, '400 700', instrumentSansRanges.latin),
    face(instrumentSansLatinExt, '400 700', instrumentSansRanges['latin-ext']),
  ],
}

/**
 * The Inter files share one weight span, so it is written once here.
 */
function interFace(src: string, unicodeRange: string): FaceSource {
  return face(src, '100 900', unicodeRange)
}

/**
 * Weight is a span, lowest then highest, because one variable file serves all weights between. The
 * address doubles as the key, so a file should be listed only once per family. Every face is
 * upright, which is why `synthesisFor` slants these when italics are asked for.
 */
function face(src: string, weight: string, unicodeRange: string): FaceSource {
  return { key: src, src, weight, style: 'normal', unicodeRange }
}
