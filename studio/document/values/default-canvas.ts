/** Where no project says otherwise. */
export const DEFAULT_CANVAS = { width: 1920, height: 1080, fps: 30 }
