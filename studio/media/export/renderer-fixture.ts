import type { exportPorts } from './ports'

/** For tests of what happens around an export: frame n has a square n pixels from the left. */
export const createSquareRenderer: typeof exportPorts.createCompositionRenderer = async (
  _composition,
  canvas,
  context,
) => ({
  preload: async () => {},
  renderFrame: async (frame) => context.fillRect(frame, 0, 4, 4),
  getCanvas: () => canvas,
  confirmFrame: async () => {},
  getLinearLight: () => null,
  getLeftOut: () => [],
  dispose: () => {},
})
