type Place = { length: number; offset: number };
type Frame = Place & { index: number; inLayout: boolean };
type Props = {
  data: unknown;
  getItem: (data: unknown, index: number) => unknown;
  getItemCount: (data: unknown) => number;
};

/** What a list knows of its rows, by their keys. */
export type List = {
  _frames: Record<string, Frame | undefined>;
  _highestMeasuredFrameIndex: number;
  _averageCellLength: number;
  _totalCellLength: number;
  _totalCellsMeasured: number;
  _keyExtractor: (item: unknown, index: number, props: Props) => string;
  _getFrameMetrics: (index: number, props: Props) => Frame | undefined;
  __getFrameMetricsApprox: (index: number, props: Props) => Place;
};

/**
 * Lets a list know where its rows stand from how long those before them are. It took
 * the places from when each was drawn, which are wrong once anything before them has
 * changed: it drew hundreds of rows again and again to find them.
 */
export function addUpRows(list: List): void {
  let begin = 0;
  let keys: string[] = [];
  let places: Place[] = [];
  let addedFor: unknown[] = [];

  function addUp(props: Props): void {
    const { data, getItem, getItemCount } = props;
    const { _frames: frames, _averageCellLength: average } = list;
    if (data !== addedFor[0])
      keys = Array.from({ length: getItemCount(data) }, (_, index) =>
        list._keyExtractor(getItem(data, index), index, props),
      );
    begin = frames[keys[0] ?? '']?.offset ?? begin;
    let offset = begin;
    places = keys.map((key) => {
      const length = frames[key]?.length ?? average;
      offset += length;
      return { length, offset: offset - length };
    });
    list._highestMeasuredFrameIndex = Math.max(
      0,
      keys.findLastIndex((key) => frames[key]),
    );
  }

  function placeOf(index: number, props: Props): Place {
    const now = [props.data, list._totalCellLength, list._totalCellsMeasured];
    if (now.some((value, at) => value !== addedFor[at])) {
      addUp(props);
      addedFor = now;
    }
    return places[index] ?? { length: 0, offset: 0 };
  }

  list.__getFrameMetricsApprox = placeOf;
  list._getFrameMetrics = (index, props) => {
    const place = placeOf(index, props);
    const frame = list._frames[keys[index] ?? ''];
    return frame && { ...frame, ...place, index };
  };
}
