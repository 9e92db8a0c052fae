/*
 * Sends a name or id to the server's player search and shows the answer page by page. The search
 * button, submitting the field and opening the search tab lead to OnSearchButtonClicked, which
 * turns the field's text into _lastSearchQuery and goes back to page 1. The page buttons keep that
 * query and only move _currentPage, even if the field has been edited since. PerformSearch works
 * from these two fields and numbers its requests with searches, so that an answer overtaken by a
 * newer search or by clearing is dropped.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Social.Friends;

// Searches all players by name, or by the id shown after it.
public sealed partial class FriendPanelManager
{
    const int ShortestQuery = 3, PageSize = 20, LongestQuery = 32;

    [Needed] public InputField searchInputField = null!;
    [Needed] public Button searchButton = null!, nextPageButton = null!, prevPageButton = null!;
    [Needed] public Area searchResultContainer = null!;
    [Needed] public SceneObject searchResultPanel = null!, noSearchResultsPanel = null!, searchPaginationPanel = null!;
    [Needed] public Text pageInfoText = null!, totalResultsText = null!;

    int _currentPage = 1, _totalPages = 1, searches;
    string _lastSearchQuery = "";

    void AddSearch(Area page)
    {
        var line = page.Row(8);
        searchInputField = line.Field("Name or #id", longest: LongestQuery);
        searchInputField.Area.Grow = 1;
        searchInputField.Submitted += _ => OnSearchButtonClicked();
        line.IconButton(Icons.Close, 44).Clicked += OnClearSearchClicked;
        searchButton = line.IconButton(Icons.Search, 44, ButtonKind.Paper);
        searchButton.Clicked += OnSearchButtonClicked;
        totalResultsText = page.Text("", Letters.Label, Ink.Soft);
        totalResultsText.Wraps = true;
        (searchResultPanel, searchResultContainer) = AddList(page);
        var nothing = Empty(page);
        nothing.NothingFromServer(Icons.Search, "Search by name or ID.", isAsked: true);
        noSearchResultsPanel = nothing.Object;
        var foot = page.Row(16, 0.5f);
        prevPageButton = foot.IconButton(Icons.Back, 40);
        prevPageButton.Clicked += OnPrevPageClicked;
        pageInfoText = foot.Text("", Letters.BodyBold);
        nextPageButton = foot.IconButton(Icons.Next, 40);
        nextPageButton.Clicked += OnNextPageClicked;
        searchPaginationPanel = foot.Object;
    }

    void OnSearchButtonClicked()
    {
        _currentPage = 1;
        _lastSearchQuery = Wording.Narrow(searchInputField.Text).Trim();
        // "(#123)" loses its brackets and then the "#", so "123" is searched, while "(Anna)" keeps
        // its brackets. The slice cannot fail, since the text is known to still begin with "#"
        // after trimming; a lone "#" becomes empty.
        if (_lastSearchQuery.TrimStart('(').StartsWith('#')) _lastSearchQuery = _lastSearchQuery.Trim('(', ')')[1..]; // an id copied from a row: "(#123)"
        _ = PerformSearch();
    }

    void OnClearSearchClicked()
    {
        searchInputField.Text = "";
        ClearSearchResults();
    }

    void OnNextPageClicked() => Turn(1);
    void OnPrevPageClicked() => Turn(-1);

    void Turn(int pages)
    {
        // On page 1 of 3, going back would give 0 and going on from page 3 would give 4; both are
        // ignored.
        if (_currentPage + pages < 1 || _currentPage + pages > _totalPages) return;
        _currentPage += pages;
        _ = PerformSearch();
    }

    async Task PerformSearch()
    {
        // The length is measured after the "#" has gone, so "#12" counts as 2 characters and is
        // refused. A blank query clears the results without a message.
        if (string.IsNullOrWhiteSpace(_lastSearchQuery) || _lastSearchQuery.Length < ShortestQuery)
        {
            // Comes before Say, because clearing also empties the message line.
            ClearSearchResults();
            if (!string.IsNullOrWhiteSpace(_lastSearchQuery)) Say($"Search must be at least {ShortestQuery} characters.", isRefusal: true);
            return;
        }
        if (APIManager.Instance == null)
        {
            ClearSearchResults();
            return;
        }
        searchButton.IsInteractable = false;
        int search = ++searches;
        // The total is asked for with the first page only; later pages reuse it and correct it
        // from HasMore.
        bool counts = _currentPage == 1 || _totalPages < 1;
        string wanted = string.Concat(_lastSearchQuery.Select(Wording.WithoutAccent)); // names contain no accents
        var response = await APIManager.Instance.SearchPlayersAsync(wanted, null, PageSize, _currentPage, counts);
        // Returns without touching the button, because the newer search or the clearing sets it
        // itself. The panel may also be gone by now.
        if (this == null || search != searches) return; // a newer search has started
        searchButton.IsInteractable = true;
        searchResultContainer.Clear();
        searchResultContainer.Object.FindInParents<ScrollView>()!.Rewind();
        if (!response.IsSuccess) GameLog.Error($"Player search failed: {response.Error}");
        var found = response.IsSuccess ? response.Data : null;
        ShowResults(found?.Players is { Count: > 0 });
        if (found?.Players is not { Count: > 0 } players)
        {
            Say(response.IsSuccess ? $"No other player is called \"{PlayerText.HarmlessName(_lastSearchQuery)}\"."
                : "The search failed. Please try again.", isRefusal: true);
            return;
        }
        // Without a count, the page itself corrects the total. On page 3 of 5 with nothing more to
        // come, the total drops to 3; on page 5 of 5 with more to come, it rises to 6.
        if (counts)
        {
            _totalPages = found.TotalPages;
            Say(found.TotalRecords == 1 ? "Found 1 player during the search." : $"Found {found.TotalRecords} players during the search.");
        }
        else _totalPages = found.HasMore ? Math.Max(_totalPages, _currentPage + 1) : _currentPage;
        // Needs the new _totalPages, from which it decides whether there is a next page.
        UpdatePaginationControls();
        foreach (var player in players) UserSearchItem.New(searchResultContainer).Setup(player);
    }

    void Say(string message, bool isRefusal = false)
    {
        (totalResultsText.Content, totalResultsText.Color) = (message, isRefusal ? Ink.Falling : Ink.Soft);
    }

    void UpdatePaginationControls()
    {
        pageInfoText.Content = $"{_currentPage} / {_totalPages}";
        prevPageButton.IsInteractable = _currentPage > 1;
        nextPageButton.IsInteractable = _currentPage < _totalPages;
    }

    void ClearSearchResults()
    {
        // Makes the answer to a search under way outdated, so that it cannot fill the list again
        // after clearing. That search then no longer enables the button, which is why the next
        // line does.
        searches++;
        searchButton.IsInteractable = true;
        searchResultContainer.Clear();
        Say("");
        ShowResults(false);
    }

    void ShowResults(bool areThere)
    {
        searchResultPanel.SetActive(areThere);
        searchPaginationPanel.SetActive(areThere);
        noSearchResultsPanel.SetActive(!areThere);
    }
}
