/**
 * French labels for the solids and lights that can be created.
 */
const scene3d = { create: { solids: 'Solides', lights: 'Lumières' } }

/**
 * The strings sit under scene3d at the top level.
 */
export default { scene3d }
