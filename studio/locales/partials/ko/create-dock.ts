/**
 * Korean group names for the solids and lights that can be created in 3D.
 */
const scene3d = { create: { solids: '입체', lights: '조명' } }

export default { scene3d }
