import type { DataOf, ReplyOf, RequestArguments, RequestName } from './protocol'
import type { Root } from './root'

type Arguments<N extends RequestName, Fields extends (keyof DataOf<N>)[]> = Fields extends []
  ? DataOf<N> extends void
    ? []
    : [payload: DataOf<N>]
  : Pick<DataOf<N>, Fields[number]> extends DataOf<N>
    ? { [At in keyof Fields]: DataOf<N>[Fields[At]] }
    : [aFieldIsMissing: symbol]

/**
 * Makes a store method that sends one request and gives the reply. The method takes the payload, or the
 * values of the `fields` in this order.
 */
export const command = <N extends RequestName, Fields extends (keyof DataOf<N>)[]>(
  name: N,
  ...fields: Fields
) =>
  function (this: Root, ...given: Arguments<N, Fields>): Promise<ReplyOf<N>> {
    const payload = fields.length
      ? Object.fromEntries(fields.map((field, at) => [field, given[at]]))
      : given[0]
    return this.wsApi(name, ...([payload] as unknown as RequestArguments<N>))
  }
