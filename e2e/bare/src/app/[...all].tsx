import { BareChat } from '../BareChat';
import { BareHistory } from '../BareHistory';
import { BareList } from '../BareList';
import { BarePhoto } from '../BarePhoto';
import { BareSearch } from '../BareSearch';
import { readChats, readOwnChats } from '../readRows';

const PAGES = {
  '': () => <BareList read={readChats} />,
  '#own': () => <BareList read={readOwnChats} />,
  '#chat': BareChat,
  '#history': BareHistory,
  '#photo': BarePhoto,
  '#search': BareSearch,
};

/** What the application is measured beside: the same data, and nothing around it. */
export default function BarePage() {
  const Page = PAGES[location.hash as keyof typeof PAGES];
  return <Page />;
}
