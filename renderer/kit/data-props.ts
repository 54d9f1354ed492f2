/** The marks by which focus, keyboard and other screens find an element. */
export type DataProps = {
  readonly [name: `data-${string}`]: string | number | boolean | undefined;
};

export function dataPropsOf(props: object): DataProps {
  return Object.fromEntries(Object.entries(props).filter(([name]) => name.startsWith("data-")));
}
