/**
 * Holds the Chinese texts of the shader library. With the category 纹理, the section heading reads
 * 着色器库 · 纹理.
 */
export default {
  shaderLibrary: {
    section: '着色器库 · {{category}}',
    categories: {
      textures: '纹理',
      shapes: '形状',
      shape_effects: '形状效果',
      adjustments: '调整',
      blurs: '模糊',
      stylize: '风格化',
      distortions: '扭曲',
      transitions: '转场',
    },
    credit: '来自 Quobrix 着色器库 (MIT)。',
    loadFailed: '无法加载着色器库。',
    retry: '重试',
  },
}
