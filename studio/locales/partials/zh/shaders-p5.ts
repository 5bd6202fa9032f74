/**
 * Adds the label for a shader option and the Chinese texts for checking and crediting an imported
 * shader.
 */
export const shaderEditor = { field: { optionLabel: '{{value}} 的标签' } }

/**
 * With a count of 3, refused_other reads 已拒绝：3 个问题.
 */
export const shaderImport = {
  tile: '导入着色器…',
  status: {
    checking: '正在检查…',
    ready: '可以使用',
    refused_one: '已拒绝：{{count}} 个问题',
    refused_other: '已拒绝：{{count}} 个问题',
    error: '通过了检查，但无法绘制。',
  },
  imported: {
    claim: '导入自 {{site}}',
    body: '许可证：{{license}}。',
    unknownLicense: '未知',
    again: '重新导入…',
  },
  byAuthor: '作者：{{author}}。',
}

export default { shaderEditor, shaderImport }
