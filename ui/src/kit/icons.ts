// The icons that pages use, by name.
const files = import.meta.glob<string>(
  '../../../node_modules/lucide-static/icons/{align-center-horizontal,align-center-vertical,align-end-horizontal,align-end-vertical,align-horizontal-distribute-center,align-start-horizontal,align-start-vertical,align-vertical-distribute-center,audio-lines,arrow-up,bot,chart-no-axes-column,check,chevron-down,chevron-right,circle,circle-alert,circle-dashed,clapperboard,code,component,copy,diamond,ellipsis,external-link,eye,eye-off,file,film,folder,folder-open,frame,gallery-vertical-end,grid-3x3,grip-vertical,hand,hexagon,history,house,image,layers,layout-template,link,lock,lock-open,magnet,minus,mouse-pointer-2,move,move-up-right,music,palette,panel-left,pause,pen-tool,pencil,play,plus,redo-2,repeat,save,scissors,search,settings,shapes,skip-back,skip-forward,sparkles,spline,square,star,step-back,step-forward,trash-2,triangle-alert,type,undo-2,volume-2,volume-x,wrench,x}.svg',
  { query: '?raw', import: 'default', eager: true },
)

export const icons: Record<string, string> = Object.fromEntries(
  Object.entries(files).map(([path, text]) => [
    path.slice(path.lastIndexOf('/') + 1, -4),
    text.slice(text.indexOf('>', text.indexOf('<svg')) + 1, text.lastIndexOf('</svg>')).replace(/\s*\n\s*/g, ''),
  ]),
)
