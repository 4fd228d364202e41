import type { ToolOptions } from '../lines/display-line'
import type { ToolOption } from './message-actions'
import './tool-buttons.css'

const buttons: Record<ToolOption, [label: string, icon: string]> = {
  reply: ['Reply', 'icon-reply'],
  edit: ['Edit', 'icon-edit'],
  history: ['History', 'icon-clock'],
  delete: ['Delete', 'icon-trash'],
  close: ['Close', 'icon-no'],
}

const bars = new Map<string, string>()

/**
 * Gives the tool bar of a message. The markup is cached, because thousands of messages share a few variants.
 */
export function ttButtonHTML(options: ToolOptions & { close?: boolean } = {}): string {
  if (options.pending) return ''
  const shown = (Object.keys(buttons) as ToolOption[]).filter((option) => options[option])
  if (!shown.length) return ''
  const key = shown.join()
  let bar = bars.get(key)
  if (!bar) {
    const markup = shown.map((option) => {
      const [label, icon] = buttons[option]
      return `<button type="button" tabindex="-1" data-tt-option="${option}" title="${label}"><span>${label}</span><i class="${icon}"></i></button>`
    })
    bar = `<div class="thread-tool-buttons">${markup.join('')}</div>`
    bars.set(key, bar)
  }
  return bar
}
