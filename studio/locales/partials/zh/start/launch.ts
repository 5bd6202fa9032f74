/**
 * Holds the Chinese texts for opening the editor, under launch.
 */
export default {
  launch: {
    editorReady: '编辑器已就绪',
    open: '打开',
    openTitle: '立即打开编辑器',
    foldAssistant: '收起助手',
  },
}
