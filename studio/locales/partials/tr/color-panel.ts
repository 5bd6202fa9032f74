/**
 * Turkish texts for the colour panel: wheels, curves, looks, LUT import and scopes. Turkish writes
 * the percent sign before the number, so it sits ahead of the placeholder: hue 30 and amount 40
 * give "Ton 30°, güç %40".
 */
const colorPanel = {
  nothingSelected: 'Rengini düzenlemek için bir klip seçin',
  clips: 'Klipler',
  panes: {
    wheels: 'Tekerlekler',
    curves: 'Eğriler',
    looks: 'Görünümler',
  },
  wheelValue: 'Ton {{hue}}°, güç %{{amount}}',
  level: 'Düzey: {{label}}',
  channel: 'Kanal',
  channels: {
    master: 'Genel',
    red: 'Kırmızı',
    green: 'Yeşil',
    blue: 'Mavi',
  },
  curvePoint: 'Giriş %{{input}}, çıkış %{{output}}',
  suggestedLooks: 'Bu görüntü için',
  otherLooks: 'Diğer görünümler',
  balance: 'Otomatik dengele',
  importLut: 'LUT içe aktar…',
  importLutFailed: '“{{name}}” okunamadı',
  clear: 'Renk düzenlemesini kaldır',
  scopes: {
    waveform: 'Dalga formu',
    parade: 'Parade',
    vectorscope: 'Vektörskop',
    histogram: 'Histogram',
    skin: 'ten',
  },
}

/**
 * The panel texts are wrapped in editor, giving paths such as editor.colorPanel.channels.red.
 */
export default { editor: { colorPanel } }
