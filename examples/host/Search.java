import Qz.DerUvo.Events.Impl.PointOfInterestData.*;
import Qz.DerUvo.Events.Impl.PointOfInterestEvents.*;
import java.util.List;

/** Finds places and addresses near the vehicle, of which the SDK must have had a fix. */
final class Search {
  private final Host host;
  private int lastRequestId;

  Search(Host host) {
    this.host = host;
  }

  PointOfInterest addressAt(Location place) throws InterruptedException {
    var request = ReverseGeocodeRequest.newBuilder().setRequestId(++lastRequestId).setLoc(place);
    return host.ask(request, ReverseGeocodeResponse.class, ReverseGeocodeError.class).getPoi();
  }

  /** The place whose name fits best. */
  PointOfInterest place(String name) throws InterruptedException {
    var request =
        PoiSearchRequest.newBuilder()
            .setRequestId(++lastRequestId)
            .setSearchType(SearchType.SearchType_Poi)
            .setQueryString(name)
            .setSortBy(SortBy.SortBy_4) // by distance, any place that shares a word could lead
            .setMaxNumberOfResults(10);
    return first(
        host.ask(request, PoiSearchResponse.class, PoiSearchError.class).getResultsList(), name);
  }

  /** The text is "12 Main St" or "12 Main St, City"; what it leaves out is that of here. */
  PointOfInterest address(String text, Address here) throws InterruptedException {
    String[] parts = text.split("\\s*,\\s*", 2);
    var request =
        AutocompleteAddressRequest.newBuilder()
            .setRequestId(++lastRequestId)
            .setPartialAddress(
                Address.newBuilder()
                    .setFormattedAddress(parts[0])
                    .setCity(parts.length > 1 ? parts[1] : here.getCity())
                    .setProvince(here.getProvince())
                    .setCountry(here.getCountry()));
    var answer =
        host.ask(request, AutocompleteAddressResponse.class, AutocompleteAddressError.class);
    return first(answer.getMatchesList(), text);
  }

  private static PointOfInterest first(List<PoiSearchResult> results, String sought) {
    if (results.isEmpty()) throw new IllegalStateException("\"" + sought + "\" is not found");
    return results.get(0).getPoi();
  }
}
