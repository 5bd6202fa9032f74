/** Films and photos that are made smaller look alike, whether the GPU or the processor does it. */

/** Source pixels for each drawn one that a smaller copy has at least. Fewer would blur it. */
export const LEAST_REDUCTION = 1.5
/** How far a sample reaches, as a variance in drawn pixels. It is the same at each size, so that zooms stay as sharp. */
export const REACH = 0.12
/** What mixing two neighbours reaches by itself, in source pixels. */
export const REACH_OF_PAIRS = 1 / 6
