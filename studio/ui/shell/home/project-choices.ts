/** Settings of a project that are one of a few, the usual one first; their names stand under `projects.form`. */
export const PROJECT_CHOICES = [
  { field: 'colorBlending', values: ['linear', 'srgb'] },
  { field: 'colorSpace', values: ['srgb', 'display-p3'] },
  { field: 'textParentScale', values: ['scale', 'reflow'] },
  { field: 'loudness', values: ['off', 'social', 'web'] },
] as const
