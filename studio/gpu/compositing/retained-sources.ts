/** Pictures worth keeping on the GPU over frames. Whoever made one adds it and takes it out. */
export const retainedSources = new Set<CanvasImageSource>()
