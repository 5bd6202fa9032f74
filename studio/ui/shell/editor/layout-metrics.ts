/** The fixed measures of the editor: px, and `timelineMaxSize` in percent of its height. */
export const EditorLayoutMetrics = {
  toolbarHeight: 36,
  toolbarButtonSize: 24,
  sidebarRailWidth: 42,
  sidebarHeaderHeight: 36,
  sidebarHeaderButtonSize: 24,
  previewPadding: 16,
  previewSplitHeaderHeight: 28,
  previewControlsHeight: 40,
  previewControlButtonSize: 28,
  timelineHeaderHeight: 36,
  timelineTracksHeaderHeight: 24,
  timelineRulerHeight: 24,
  timelineSidebarWidth: 164,
  timelineMeterWidth: 40,
  timelineMixerWidth: 240,
  timelineTrackHeight: 64,
  timelineClipLabelRowHeight: 16,
  timelineWaveformRowHeight: 28,
  timelineMaxSize: 80,
  fieldHeight: 24,
  fieldRadius: 4,
}

/** `--editor-field-height` and so on, one for each measure in pixels. */
export function editorLayoutCssVariables(metrics = EditorLayoutMetrics): Record<string, string> {
  const { timelineMaxSize: _share, ...pixels } = metrics
  return Object.fromEntries(
    Object.entries(pixels).map(([name, value]) => [`--editor-${toKebabCase(name)}`, `${value}px`]),
  )
}

function toKebabCase(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
}
