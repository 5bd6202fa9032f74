import { keysIn } from '@/base/translate'

/** Settings of a project that are one of a few, the usual one first. */
export const PROJECT_CHOICES = [
  { field: 'colorBlending', values: keysIn('projects.form.colorBlendingOptions', ['linear', 'srgb']) },
  { field: 'colorSpace', values: keysIn('projects.form.colorSpaceOptions', ['srgb', 'display-p3']) },
  { field: 'textParentScale', values: keysIn('projects.form.textParentScaleOptions', ['scale', 'reflow']) },
  { field: 'loudness', values: keysIn('projects.form.loudnessOptions', ['off', 'social', 'web']) },
] as const
